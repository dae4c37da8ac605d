/*
 * Carries a master record from its number to the screen, through the user's changes, and back to
 * file. Each way of finding one ends in take_found and show, which puts the card up and keeps a
 * snapshot of the screen in the task's card_block. That snapshot decides later what counts as
 * changed, whether leaving needs a question, and what filing writes. Filing reads the screen
 * again, settles it with what others have filed since, checks rights and only then writes.
 * open_cards must have run first, since the other functions find their block through the current
 * task.
 */
#include "cards.h"

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "captions/captions.h"
#include "dataset/dataset.h"
#include "fstmt2/fstmt2.h"
#include "get/get.h"
#include "get/seed_lists.h"
#include "key_codes.h"
#include "keyin/keyin.h"
#include "picformat/picformat.h"
#include "platform/heaps.h"
#include "pws.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seedstock/picking.h"
#include "tables/name.h"
#include "tables/screen.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

// There is a block only after open_cards has allocated it for this task.
card_block& current_cards() { return *static_cast<card_block*>(current_pws()->module_blocks[M_MASTER]); }

void go_to(int prompt, int line) {
  PWS* task = current_pws();
  task->curprompt = static_cast<std::uint16_t>(prompt);
  task->curline = static_cast<std::int16_t>(line);
  // The place set above is taken up through this flag. Callers that want the cursor to go on as
  // usual lower it again.
  task->raise(flag::jump);
}

constexpr const char* ticked = "X";  // what a check box holds

static bool is_box(const master_field& f) {
  return f.form == master_field::mark || f.form == master_field::code;
}

// Rights ----------------------------------------------------------------------------------------------------

static bool has_right(const master_kind& kind, std::uint32_t right) {
  // A kind without an area of its own is open to whoever has the right for employees, vendors or
  // customers. The first two are asked quietly, so that only the last can tell the user of a
  // refusal. These three need an area themselves, or this would call itself without end.
  if (kind.area) return user_has_right(kind.area, kind.function, right);
  for (const char* screen : {"EMP", "AP"})
    if (const flag_scope quiet(current_pws(), flag::quiet); has_right(*master_kind_named(screen), right))
      return true;
  return has_right(*master_kind_named("AR"), right);
}

// Customer, vendor and employee share their name and address, to which checks are sent: these are changed
// only by somebody who may change all that the name is.
static bool may_change_name(const card& before, const card& now) {
  const std::vector<master_field>& fields = now.kind->fields;
  bool changed = false;
  // Both cards list their fields in the kind's order, so the same index means the same field.
  // Marks and fields of the part don't belong to what the kinds share.
  for (std::size_t n = 0; n < fields.size(); ++n)
    changed |=
        !fields[n].in_part && fields[n].form != master_field::mark && before.fields[n] != now.fields[n];
  if (now.kind->table != T_NAME || !now.address || !changed) return true;
  const record_ptr name(rcred(0, now.address));
  for (const master_kind& kind : master_kinds()) {
    // A kind counts only where the name has a link to its part. For a name that is both customer
    // and vendor, the user needs the right to edit both.
    if (!kind.part_link || !occ_value(name.get(), kind.part_link, 1)) continue;
    // The quiet flag ends with this statement, so the alert below, which says which kind stands in
    // the way, is not subject to it.
    if (const flag_scope quiet(current_pws(), flag::quiet); has_right(kind, may::edit)) continue;
    const std::string why = "You don't have the right to change the name and address of this ";
    show_alert(alert::plain, (why + kind.noun + ".").c_str());
    return false;
  }
  return true;
}

static bool may_see_balances(const master_kind& kind) {
  // The right is only looked up here to decide what is displayed, so its absence mustn't bring up
  // a message.
  const flag_scope quiet(current_pws(), flag::quiet);
  return !current_pws()->has(flag::hide_amounts) && (kind.table != T_GL || user_has_module(area::balances));
}

// Some users see only the employees who name them.
static bool may_see(const master_kind& kind, mlDMA address) {
  if (kind.table != T_NAME || !(global.option_flags & option_bit::own_employees_only)) return true;
  const mlDMA employee = occ_value(record_ptr(rcred(0, address)).get(), name::value::employee, 1);
  // A name without an employee is open to everybody.
  return !employee || user_may_access(employee);
}

// Screen and card -------------------------------------------------------------------------------------------

static card card_on(const card_block& m, record_handle screen) {
  // With screen 0 this is what stands there now, with m.shown what was put up. Comparing the two
  // gives the user's changes.
  card c{m.kind, m.address, m.complete};
  for (std::size_t n = 0; n < m.kind->fields.size(); ++n) {
    card_lines lines = lines_of(screen, m.prompts[n]);
    // Any text in a box counts as Y, so the X that show puts there and another sign typed over it
    // are no change. An empty box stays empty.
    if (is_box(m.kind->fields[n]) && !lines.empty()) lines = {"Y"};
    c.fields.push_back(lines);
  }
  return c;
}

// It stands beside a blank record. Once something is typed there it would seem to mean that.
constexpr const char* filed_before = "Filed. Add:";

static void tell(const card_block& m, const std::string& state) {
  occ_put_text2(0, m.state, 1, state.c_str());
}

// A code that is a vendor's already becomes a customer's with the vendor's name and address. Whoever has
// thought of somebody else must see that before he types over them.
static std::string state_of(const card& c) {
  // A card can have an address and still be incomplete: the name is on file, but not yet as this
  // kind. Such a card is added, not changed, and the text says what the name is already.
  if (c.complete) return "Change:";
  const record_ptr name(c.address ? rcred(0, c.address) : nullptr);
  if (!name) return "Add:";
  for (const master_kind& kind : master_kinds())
    if (kind.part_link && occ_value(name.get(), kind.part_link, 1))
      return std::string(*kind.noun == 'e' ? "Also an " : "Also a ") + kind.noun + ". Add:";
  return "On file. Add:";
}

// F1 on one of them opens it.
static void link_documents(mlDMA address, const master_field& f, int prompt) {
  // The text of these lines is on the screen already; this puts the stored link behind each.
  const record_ptr r(rcred(0, address));
  for (int n = occ_count_values(r.get(), f.field); n > 0; --n)
    occ_put_value(0, prompt, n, occ_value(r.get(), f.field, n));
}

static void put_wanted_number(card_block& m, const std::string& number) {
  // One place of the buffer is kept for the end of the text, so at most 39 characters are held.
  text_copy_max(m.number, number.c_str(), sizeof m.number - 1);
}

// The card comes as a copy, because boxes and hidden balances are altered for display only. The
// order matters: fields, defaults, the module's own figures, then the snapshot. Whatever is
// written before the snapshot isn't taken for a change by the user.
static void show(card_block& m, card c) {
  rcclr(0);
  for (std::size_t n = 0; n < c.fields.size(); ++n) {
    const master_field& f = m.kind->fields[n];
    if (is_box(f) && !c.fields[n].empty()) c.fields[n] = {ticked};
    // The balance is blank on the screen and in the snapshot alike, so hiding it doesn't look like
    // a change when the card is filed.
    if (f.label == std::string_view("BALANCE") && !may_see_balances(*m.kind)) c.fields[n].clear();
    put_lines(0, m.prompts[n], c.fields[n]);
    if (f.form == master_field::documents) link_documents(c.address, f, m.prompts[n]);
    if (f.lines) put_topline(m.prompts[n], 1);
  }
  if (!c.address) {
    // Defaults get into the snapshot and are nothing to lose when the screen is left. They are
    // filed all the same, because write_card compares a new card with an empty one.
    load_defaults(0);
    if (screen_page(0) > 1) screen_page(1);  // a new one is begun with what it is
  }
  // Set before the module's function runs, so that it finds the block describing the record now
  // shown.
  m.address = c.address;
  m.complete = c.complete;
  if (m.own->shown) m.own->shown(c.address);
  tell(m, state_of(c));
  // From here on a difference between screen and snapshot is the user's.
  rccpy(0, m.shown);
  put_wanted_number(m, card_on(m, m.shown).key());
  const std::string noun = m.kind->noun;
  set_caption((static_cast<char>(std::toupper(noun[0])) + noun.substr(1) + " " + c.key()).c_str());
  current_pws()->lower(flag::changed);
}

static void show_record(card_block& m, mlDMA address) {
  show(m, read_card(current_database(), *m.kind, address));
}

// A number alone is nothing to lose, unless the user has said that the record gets it.
static bool is_changed(const card_block& m) {
  const card before = card_on(m, m.shown), now = card_on(m, 0);
  // m.number departs from the snapshot's key only when the user has agreed to a new number in
  // take_new_number.
  if (m.address && before.key() != m.number) return true;
  // Counting from 1 leaves out the number. Fields that are only shown are passed over too.
  for (std::size_t n = 1; n < before.fields.size(); ++n)
    if (!m.kind->fields[n].shown && before.fields[n] != now.fields[n]) return true;
  return false;
}

static bool may_abandon(const card_block& m) {
  // Without changes nothing is asked. Only the answer 1 lets the work go.
  return (!is_changed(m) && !(m.own->holds_more && m.own->holds_more())) ||
         ask_yes_no(message::caution | message::loses_work, "Abandon your changes") == 1;
}

// The number ------------------------------------------------------------------------------------------------

// The key that ended an earlier edit stays in exit_key: Enter leaves it alone.
static bool star_ends_field() {
  const PWS* task = current_pws();
  return task->reqevent == field_event::exit_char && task->input.exit_key == '*';
}

// Seed companies list their goods by numbers and words; a number that is on file needs no list.
static mlDMA pick_goods(const master_kind& kind) {
  const std::string typed = current_pws()->edit_text;
  const bool lists = star_ends_field() || typed.find_first_of("*?") != typed.npos;
  // A wish for the list comes first, even if the typed text would name a record. Otherwise a
  // record that is found is taken at once.
  if (const mlDMA found = lists ? 0 : find_master(current_database(), kind, typed)) return found;
  if (kind.table == T_LOT) return pick_any_lot(typed);
  if (kind.table == T_SALES_CONTRACT) return pick_sales_contract(typed);
  seed_choice chosen;
  return lists ? pick_variety(typed) : pick_seed_item({}, chosen);
}

static mlDMA pick(const master_kind& kind) {
  PWS* task = current_pws();
  // Both flags hold for whichever look-up is called below and are restored when this function
  // returns.
  const flag_scope any(task, flag::dormant_ok), no_adding(task, flag::no_add_question);
  if (kind.table == T_LOT || kind.table == T_SALES_CONTRACT || (kind.table == T_ITEM && seed_mode()))
    return pick_goods(kind);
  constexpr std::uint32_t flags =
      look_up::no_box | look_up::no_rules | look_up::empty_ok | look_up::keep_field;
  mlDMA item = 0, serial = 0, lot = 0, location = 0;
  composite_account account;
  switch (kind.table) {
    case T_NAME: return getnam(flags, kind.part_link);
    case T_GL:
      getgl(flags | account_look_up::centre_alone, &account);
      // A cost centre can be picked without an account. It stands in the first place of the
      // centres then.
      return account.account ? account.account : account.centres[0];
    case T_STATEMENT_FORM: return pick_form(task->edit_text);
    case T_ITEM: return getinv(flags | item_look_up::no_mark_rows, &item, &serial, &lot, &location, nullptr);
    default:
      getinv(flags | item_look_up::mark_only | item_look_up::mark_alone, &item, &serial, &lot, &location,
             nullptr);
      // One look-up serves these kinds and has a place for each result; the first that isn't 0 is
      // the record picked.
      return serial ? serial : lot ? lot : location;
  }
}

static void keep_number(const card_block& m) {
  // Puts back the number that the record has or is to get, in place of what was typed. After an
  // agreed change that is the new one, not the one on file.
  occ_put_text2(0, m.prompts[0], 1, m.number);
  go_to(m.prompts[0]);
}

static void take_found(card_block& m, mlDMA found) {
  // The order keeps needless questions away: a record already on the screen, none at all, or one
  // that the user may not see is turned down before he is asked to give up his changes. In each
  // case the card stays as it is.
  if (found == m.address || !found || !may_see(*m.kind, found) || !may_abandon(m)) return keep_number(m);
  show_record(m, found);
  go_to(m.prompts[0]);
}

// Where nothing begins so, or nothing is on file yet, there is no list. Whoever closes one or leaves the
// screen needn't be told, and filing tells it itself.
static mlDMA pick_or_tell(const std::function<mlDMA()>& pick_one, const std::string& typed) {
  PWS* const task = current_pws();
  // The look-ups don't say whether they have told the user anything. A changed count of questions,
  // or rows in the list, shows that they have; rows of an earlier list are cleared first so they
  // don't count.
  const std::uint16_t told = task->questions_asked;
  task->pick_list.rows.clear();
  const mlDMA found = pick_one();
  const bool goes_on = task->reqevent != field_event::esc && task->reqevent != field_event::special_key;
  const bool was_told = task->questions_asked != told || !task->pick_list.rows.empty();
  if (!found && goes_on && !was_told) {
    // Stars alone, or nothing typed, ask for everything. OA* that finds nothing is told as not on
    // file.
    const bool wants_all = typed.find_first_not_of('*') == typed.npos;
    const std::string why = wants_all ? "There is nothing to choose from yet." : typed + " isn't on file.";
    show_alert(alert::refusal, with_backslashes(why).c_str());
  }
  return found;
}

// Documents name a lot by its variety, as OATS.J1, and serial numbers by their item. A new one may be typed
// so, too. Gives its own number.
static std::string take_item_before_dot(const master_kind& kind, std::string typed) {
  const std::size_t dot = typed.find('.');
  if (!is_numbered_by_item(kind.table) || dot == typed.npos) return typed;
  // The part before the dot goes into its own field at once: OATS.J1 fills in OATS as the variety,
  // and J1 is given back as the number.
  occ_put_text2(0, pmtlbl(kind.table == T_LOT ? "VARIETY" : "ITEM"), 1, typed.substr(0, dot).c_str());
  return typed.substr(typed.rfind('.') + 1);
}

// A number that isn't on file begins a new record, or is the new number of the one on the screen.
static void take_new_number(card_block& m, const std::string& typed) {
  // A new record simply gets the number. The note about the record filed before it goes away now.
  if (!m.address) {
    occ_put_text2(0, m.prompts[0], 1, take_item_before_dot(*m.kind, typed).c_str());
    if (text_in(0, m.state) == filed_before) tell(m, "Add:");
    return;
  }
  // With J1 on the screen and J2 typed, yes renames J1 when it is filed, and no begins a blank J2.
  // An emptied number isn't asked about and begins a blank record, too.
  const std::string former = card_on(m, m.shown).key();
  if (!typed.empty() &&
      ask_yes_no(message::caution, with_backslashes("Change " + former + " to " + typed).c_str()) == 1) {
    put_wanted_number(m, typed);
    return;
  }
  if (!may_abandon(m)) return keep_number(m);
  show_record(m, 0);
  occ_put_text2(0, m.prompts[0], 1, typed.c_str());
}

int cards::number() {
  card_block& m = current_cards();
  const PWS* task = current_pws();
  // Leaving the field by Escape or a special key looks nothing up. F10 is the exception: the typed
  // number is still taken then.
  if (task->reqevent == field_event::esc ||
      (task->reqevent == field_event::special_key && task->input.exit_key != key::f10))
    return 0;
  const std::string typed = task->edit_text;
  if (star_ends_field() || typed.find_first_of("*?") != typed.npos) {
    take_found(m, pick_or_tell([&m] { return pick(*m.kind); }, typed));
    return 0;
  }
  const mlDMA found = find_master(current_database(), *m.kind, typed);
  // Another item may have the same serial number.
  if (!found || (is_numbered_by_item(m.kind->table) && !m.address && is_changed(m))) {
    take_new_number(m, typed);
    return 0;
  }
  // The record's own number was typed again, perhaps after the user had agreed to another: the
  // agreed one is dropped.
  if (m.address == found) put_wanted_number(m, card_on(m, m.shown).key());
  take_found(m, found);
  // take_found sends the cursor back to the number. If the record typed is now on the screen, the
  // cursor may go on; if it was refused, it stays there.
  if (m.address == found) current_pws()->lower(flag::jump);
  return 0;
}

static int step(int direction) {
  card_block& m = current_cards();
  const int db = current_database();
  const auto passes_over = [&m](mlDMA at) {
    return !may_see(*m.kind, at) || (m.own->fits && !m.own->fits(at));
  };
  reset_ctrlc();
  // The first step starts from the address and number on the screen, so a number typed for a new
  // record also gives a place to start. Later steps go on from the record just passed over.
  mlDMA at = step_master(db, *m.kind, m.address, card_on(m, 0).key(), direction);
  while (at && passes_over(at)) at = ctrlc() ? 0 : step_master(db, *m.kind, at, "", direction);
  // Reached at the end of the file and also when the user breaks off a long search. The record on
  // the screen stays.
  if (!at) {
    tell(m, direction > 0 ? "No more" : "No earlier");
    return 0;
  }
  take_found(m, at);
  return 0;
}

int cards::next() { return step(1); }
int cards::previous() { return step(-1); }

int cards::clear() {
  card_block& m = current_cards();
  if (!may_abandon(m)) return 0;
  show_record(m, 0);
  go_to(m.prompts[0]);
  return 0;
}

// What is on the screen begins a new record, which needs a name of its own.
int cards::copy() {
  card_block& m = current_cards();
  if (!m.complete || !has_right(*m.kind, may::file)) return 0;
  // Without an address filing makes a new record; with the old one it would write over the record
  // copied.
  m.address = 0;
  m.complete = false;
  // Against an empty snapshot all that was copied counts as changed, so leaving the copy asks
  // first.
  rcclr(m.shown);
  put_wanted_number(m, "");
  occ_put_text2(0, m.prompts[0], 1, "");
  tell(m, "Add a copy:");
  if (m.own->copied) m.own->copied();
  go_to(m.prompts[0]);
  return 0;
}

// Links -----------------------------------------------------------------------------------------------------

static const master_field* current_field(const card_block& m) {
  const int* end = m.prompts + m.kind->fields.size();
  // The prompts stand in the order of the kind's fields, so the place in one is the place in the
  // other. A prompt that the module added has no field here and gives null.
  const int* at = std::find(m.prompts, end, current_pws()->curprompt);
  return at == end ? nullptr : &m.kind->fields[at - m.prompts];
}

// Filing goes by the text that the look-up leaves.
int cards::look_up_link() {
  const master_field* f = current_field(current_cards());
  PWS* task = current_pws();
  // An emptied link is left empty, unless a star asks for the list.
  if (!f || (!*task->edit_text && !star_ends_field())) return 0;
  if (f->form == master_field::account) {
    getgl(look_up::empty_ok | look_up::no_box, nullptr);
    return 0;
  }
  if (f->form != master_field::link) return 0;
  const master_kind& target = *master_kind_of(f->target);
  const mlDMA picked = pick_or_tell([&target] { return pick(target); }, task->edit_text);
  const std::string found = text_of_link(current_database(), f->target, picked);
  // Nothing was picked, so the cursor stays. list tells by the raised jump flag that the look-up
  // has failed.
  if (found.empty()) {
    go_to(task->curprompt, task->curline);
    return 0;
  }
  occ_put_text2(0, task->curprompt, task->curline, found.c_str());
  // The edit buffer still holds what was typed and must agree with the field.
  text_copy_max(task->edit_text, found.c_str(), sizeof task->edit_text - 1);
  task->lower(flag::jump);
  return 0;
}

// The button of a field, and the List key from anywhere for the number.
int cards::list() {
  card_block& m = current_cards();
  PWS* task = current_pws();
  // Only the button asks for the field that the cursor is in. Any other event means the record's
  // number.
  const master_field* f = task->reqevent == field_event::open_list ? current_field(m) : &m.kind->fields[0];
  if (!f || (f != m.kind->fields.data() && f->form != master_field::link && f->form != master_field::account))
    return 0;
  // Acts as if a star had been typed and Enter pressed. The former event and key are wiped out, or
  // the look-up would take them for its own ending.
  text_copy_max(task->edit_text, "*", 1);
  task->reqevent = field_event::enter;
  task->input.exit_key = 0;
  if (f == m.kind->fields.data()) {
    const auto pick_one = [&m] { return m.own->pick ? m.own->pick() : pick(*m.kind); };
    take_found(m, pick_or_tell(pick_one, task->edit_text));
    return 0;
  }
  const std::string before = text_in(0, task->curprompt, task->curline);
  look_up_link();
  // The star was never the user's text, so what stood there before comes back when nothing was
  // picked.
  if (task->has(flag::jump)) occ_put_text2(0, task->curprompt, task->curline, before.c_str());
  return 0;
}

int cards::drill_down() {
  const master_field* f = current_field(current_cards());
  if (!f || (f->form != master_field::link && f->form != master_field::account)) return 0;
  // Accounts have their own form and no target of their own. Targets not named below open as
  // names.
  const table_slot target = f->form == master_field::account ? T_GL : f->target;
  return superhelp(current_database(), target == T_GL                       ? drill::account
                                       : target == T_ITEM                   ? drill::item
                                       : target == T_AUX || target == T_LOT ? drill::mark
                                                                            : drill::name);
}

// For lists whose lines have their places. Stored paychecks know an employee's deductions by theirs.
int cards::keep_lines() {
  using namespace field_event;
  const card_block& m = current_cards();
  PWS* task = current_pws();
  if (const int event = task->reqevent;
      event != insert_line && event != delete_line && event != copy_line && event != copy_text)
    return 0;
  const master_field* f = current_field(m);
  const bool of_deductions = f && f->list;
  // An employee who was never paid has no paychecks that count on these places, so his lines may
  // still move.
  if (of_deductions && card_on(m, m.shown)["LASTPAID"].empty()) return 0;
  if (of_deductions)
    show_alert(alert::plain, "His paychecks know this line by its place. Enter 0 as its formula to stop it.");
  // The event is used up here, so the line isn't inserted, deleted or copied, and the cursor
  // stays.
  task->reqevent = field_event::none;
  task->raise(flag::jump);
  return 0;
}

// Beginning and end -----------------------------------------------------------------------------------------

// The screen below, when one of its fields waits for a record.
static PWS* asking_task() {
  const PWS* task = current_pws();
  PWS* parent = task->parent_pws;
  // A screen below isn't enough: it must also be waiting and have a field to return to. Otherwise
  // this screen was opened for its own sake.
  return parent && task->release_parent_wait && parent->return_prompt ? parent : nullptr;
}

int cards::quit() {
  if (may_abandon(current_cards())) return popscreen();
  std::uint16_t asked_to_end = 1;
  // Whoever keeps his changes also calls off the end of the program that was asked for. Only a 1
  // is set back to 0; any other state is left alone.
  global.shutdown_state.compare_exchange_strong(asked_to_end, 0);
  current_pws()->reqevent = field_event::none;
  go_to(current_pws()->curprompt, current_pws()->curline);
  return 0;
}

void refuse_card(const card_result& refused) {
  // A refusal without a reason brings up no alert, and one without a label, or with a label that
  // this screen lacks, leaves the cursor where it is.
  if (!refused.why.empty()) show_alert(alert::plain, refused.why.c_str());
  if (const int prompt = *refused.label ? find_label(refused.label) : 0) go_to(prompt, refused.line);
}

bool may_change_stock_account() {
  return ask_yes_no(message::caution,
                    "The value of its stock stays on the former account\runtil a journal entry moves it. "
                    "Change the account") == 1;
}

void tell_which_keep_bushels(const std::string& lots, const std::string& former_weight) {
  if (lots.empty()) return;
  // A former weight of 60 gives "in bushels of 60".
  const std::string by = former_weight.empty() ? "without a bushel weight" : "in bushels of " + former_weight;
  const std::string told = with_backslashes("Still counted " + by + ": " + lots) +
                           "\rWhat has come by the pound is counted anew when its documents are voided and "
                           "taken up again.";
  show_alert(alert::plain, told.c_str());
}

// Somebody may have taken the number of a new record since it was typed.
static card_result file_or_renumber(card_block& m, const card& before, card& now) {
  card_result filed = file_card(current_database(), before, now);
  // Only new records are tried again. renumber is called after each refusal, whatever its reason,
  // so it must return false in the end; the last refusal is then what the user is told.
  while (!filed.address && !now.address && m.own->renumber && m.own->renumber(now))
    filed = file_card(current_database(), before, now);
  return filed;
}

static std::string as_read(const master_field& f, const std::string& told) {
  if (told.empty()) return "";
  char text[100];
  if (f.form == master_field::day) return format_picture(99, "' /  /   '", text, {told.c_str()});
  if (!f.decimals) return told;
  // Only half of the buffer is filled, which leaves room for the signs that scaling adds.
  text_copy_max(text, told.c_str(), sizeof text / 2);
  return num_text_scale_down(text, f.decimals, sizeof text - 1);
}

static std::vector<std::string> lines_as_read(const card& c, const std::vector<std::size_t>& columns) {
  std::vector<std::string> lines;
  for (const std::size_t n : columns) {
    const card_lines& cells = c.fields[n];
    // Columns can differ in length, and the list only grows. Columns A, B and blank, 5 read as the
    // lines "A" and "B  5".
    lines.resize(std::max(lines.size(), cells.size()));
    for (std::size_t line = 0; line < cells.size(); ++line)
      if (const std::string read = as_read(c.kind->fields[n], cells[line]); !read.empty())
        lines[line] += (lines[line].empty() ? "" : "  ") + read;
  }
  return lines;
}

// A value; of a list the lines that the other card doesn't have, each below the last.
static std::string as_read(const card& c, const card& other, const std::vector<std::size_t>& columns) {
  constexpr int most_lines = 10;
  const std::vector<std::string> others = lines_as_read(other, columns);
  std::string all;
  int shown = 0;
  // Lines that both cards have would only hide the difference. At most ten are put into the
  // question, and none at all reads as "nothing".
  for (const std::string& line : lines_as_read(c, columns))
    if (!line.empty() && !std::ranges::count(others, line) && shown < most_lines)
      all += (shown++ ? "\r" : "") + line;
  return all.empty() ? "nothing" : all;
}

// Two have changed the same field: the later one decides, and the others of his fields are filed all the
// same. Of a list both get their lines, and he decides only on those that both have changed.
static void settle_with_others(const card_block& m, card& before, card& now) {
  // Read afresh, since the record wasn't locked while it stood on the screen. Say a field was put
  // up as 5, somebody filed 6 and the user typed 7: he is asked. On yes 7 is written over 6; on no
  // the card takes 6 and nothing of that field is left to write.
  const card on_file = read_card(current_database(), *m.kind, m.address);
  for (const std::size_t n : changed_by_others(before, now, on_file)) {
    if (before.fields[n] == on_file.fields[n]) continue;  // settled with another column of its list
    const std::vector<std::size_t> columns = columns_with(*m.kind, n);
    // Both cards hold the changes of both sides and differ only where the two collide. If they are
    // equal there is nothing to ask.
    const card own = with_changes_of_both(now, before, on_file, columns, true),
               theirs = with_changes_of_both(now, before, on_file, columns, false);
    bool own_count = true;
    if (own.fields != theirs.fields) {
      const std::string caption =
                            text_in(current_pws()->screen_record, screen::text::patch_text, m.prompts[n]),
                        gap = m.kind->fields[n].lines ? "\r" : " ",
                        question = "Somebody else has changed \"" + caption + "\" to" + gap +
                                   as_read(theirs, own, columns) + gap + "meanwhile.\rPut" + gap +
                                   as_read(own, theirs, columns) + gap + "in its place";
      own_count = ask_yes_no(message::caution, with_backslashes(question).c_str()) == 1;
    }
    now = own_count ? own : theirs;
    // The file's state becomes the new starting point for these columns. That keeps settled
    // columns from being asked about again and leaves in the comparison only what the user still
    // changes.
    for (const std::size_t k : columns) before.fields[k] = on_file.fields[k];
  }
}

// Gives its address, 0: it can't be.
static mlDMA write_card(card_block& m, card& now) {
  // Comes first, because the module may still alter the card, and those alterations must take part
  // in the comparison.
  if (m.own->may_file && !m.own->may_file(now)) return 0;
  const card nothing{m.kind, 0, false, std::vector<card_lines>(m.kind->fields.size())};
  // A new card is compared with an empty one, so all it holds is written. A name already on file
  // has its snapshot even if it isn't complete as this kind.
  card before = m.address ? card_on(m, m.shown) : nothing;
  if (m.address) settle_with_others(m, before, now);
  // Nothing is left to write. This counts as filed and needs no right to edit, but only for a
  // complete record: an incomplete one has yet to become this kind.
  if (m.complete && before.fields == now.fields) return m.address;
  if (!has_right(*m.kind, m.complete ? may::edit : may::file) || !may_change_name(before, now)) return 0;
  const card_result filed = file_or_renumber(m, before, now);
  if (!filed.address) refuse_card(filed);
  return filed.address;
}

bool file_card_on_screen(after_filing next) {
  if (ck_required()) return false;
  card_block& m = current_cards();
  card now = card_on(m, 0);
  const mlDMA filed = write_card(m, now);
  if (!filed) return false;
  // The screen still shows the card that was filed, so the module can read its own fields from it.
  if (m.own->filed) m.own->filed(filed);
  PWS* const parent = asking_task();
  if (parent) {
    // The waiting field gets both the address and the number. The number comes from the card as
    // filed, which may have been renumbered on the way.
    parent->handover = filed;
    text_copy_max(parent->request_text, now.key().c_str(), sizeof parent->request_text - 1);
  }
  if (parent || (m.asked_for && next == after_filing::blank)) {
    // The screen is gone after this, so its block isn't used any more.
    popscreen();
    return true;
  }
  show_record(m, next == after_filing::blank ? 0 : filed);
  // Comes after show_record, which writes a state of its own. A copy puts its own text over this
  // one.
  tell(m, next == after_filing::blank ? filed_before : "Filed. Change:");
  if (next == after_filing::copy) cards::copy();
  go_to(m.prompts[0]);
  return true;
}

int cards::file() {
  file_card_on_screen(after_filing::blank);
  return 0;
}

int cards::delet() {
  card_block& m = current_cards();
  if (!m.complete || !has_right(*m.kind, may::remove)) return 0;
  // The question names the record as it was put up, whatever has been typed over its number since.
  const std::string key = card_on(m, m.shown).key();
  if (ask_yes_no(message::caution | message::loses_work,
                 with_backslashes("Delete " + std::string(m.kind->noun) + " " + key).c_str()) != 1)
    return 0;
  // An address of 0 means that the record couldn't be deleted. It stays on the screen with the
  // reason told.
  if (const card_result deleted = delete_master(current_database(), *m.kind, m.address); !deleted.address) {
    refuse_card(deleted);
    return 0;
  }
  show_record(m, 0);
  tell(m, "Deleted. Add:");
  go_to(m.prompts[0]);
  return 0;
}

bool is_card_changed() { return is_changed(current_cards()); }
bool may_abandon_card() { return may_abandon(current_cards()); }
void show_card(mlDMA address) { show_record(current_cards(), address); }
void tell_card_state(const char* text) { tell(current_cards(), text); }

int open_cards(const card_screen& own) {
  constexpr std::uint64_t to_add = 2;
  PWS* task = current_pws();
  const master_kind* kind = master_kind_named(task->screen_name);
  // The address is taken out of the task in one step, so that it can't be used a second time. 0
  // opens a blank card.
  const mlDMA asked = kind ? master_at(current_database(), *kind, task->handover.exchange(0)) : 0;
  if (!kind || !has_right(*kind, may::open) || !may_see(*kind, asked)) return popscreen();
  task->module_blocks[M_MASTER] = heap_alloc(task->private_heap, sizeof(card_block));
  // Members not named here start as zero. Only the address of own is kept, so that object must
  // live as long as the screen.
  card_block& m = current_cards() = {
      .kind = kind, .own = &own, .state = pmtlbl("@"), .asked_for = asked != 0, .shown = rctmp()};
  // Each field of the kind needs its label on the screen, and a kind may have at most
  // most_card_fields of them. The screen closes if a label is missing.
  for (std::size_t n = 0; n < kind->fields.size(); ++n)
    if (!(m.prompts[n] = pmtlbl(kind->fields[n].label))) return popscreen();
  show_record(m, asked);
  if (const PWS* parent = asking_task(); parent && task->saved_global_handover == to_add) {
    const std::string typed = take_item_before_dot(*kind, parent->edit_text);
    // What was typed in the waiting field may be a search or a name. It is taken as the new number
    // only if it fits a key and has none of these signs.
    const bool is_number = typed.size() <= kind->longest_key && typed.find_first_of("*?/+.") == typed.npos;
    if (is_number) {  // its name comes next: typed here, it would take the number's place
      occ_put_text2(0, m.prompts[0], 1, typed.c_str());
      if (const int name = find_label("NAME")) go_to(name);
    }
  }
  return 0;
}

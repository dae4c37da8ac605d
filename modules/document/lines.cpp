/*
 * Does the work that document screens share: it judges how the current field is being left, looks
 * up accounts and names, checks and moves lines, and puts items, amounts and names into cells.
 * Much of it reads the task from current_pws(), so it depends on which field that task is in and
 * on the event that ended it. may_change comes before a lookup: it notes the document's state when
 * '*' opens a list, and take_star_back puts that state back if nothing was chosen. Refusals are
 * noted in marks that the caller keeps, and lines_accepted checks them at filing.
 */
#include "lines.h"
#include <numeric>
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "forex/forex.h"
#include "get/boxes.h"
#include "get/common.h"
#include "get/costing.h"
#include "get/named_accounts.h"
#include "inside.h"
#include "key_codes.h"
#include "keyin/keyin_block.h"
#include "payroll/labour.h"
#include "printers/printers.h"
#include "prompt_entry.h"
#include "records.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/job.h"
#include "tables/name.h"
#include "tables/screen.h"

// The field that is being left ------------------------------------------------------------------------------

bool was_edited() {
  const PWS* task = current_pws();
  const int event = task->reqevent;
  const bool by_line_command =
      event == field_event::insert_line || event == field_event::copy_line || event == field_event::copy_text;
  // When a line is inserted or copied, the changed flag alone proves nothing: the text must also
  // differ from what stood there before.
  return task->has(flag::changed) && (!by_line_command || text_compare(task->edit_text, task->before_text));
}

// A click on a button ends the field as Enter does, but is lost when the cursor is sent elsewhere.
bool moves_on() {
  const PWS* task = current_pws();
  return task->reqevent == field_event::enter && !task->goto_prompt && !task->keyin_block->by_mouse;
}

// F4 abandons the field only where the task doesn't search on keys.
bool is_abandoned() {
  const PWS* task = current_pws();
  return get::escapes(task) || get::leaves_by_key(task) ||
         (task->reqevent == field_event::special_key && task->input.exit_key == key::f4 &&
          !task->has(flag::search_on_keys));
}

bool goes_on_edited() {
  return was_edited() && !is_abandoned() && current_pws()->reqevent != field_event::delete_line;
}

// A sign of 0 never matches. So a printer block without a scanner lead turns scanner_lead_typed
// off, and listen_for does nothing with it either.
bool has_ended_with(char sign) {
  const PWS* task = current_pws();
  return sign && task->reqevent == field_event::exit_char && task->input.exit_key == sign;
}

bool star_typed() { return has_ended_with('*'); }

// The '+' is turned into Enter with the changed flag raised, so that the code after it treats the
// repeated name as typed.
void repeat_last(const char* name) {
  PWS* task = current_pws();
  if (!has_ended_with('+') || !*name) return;
  get::put_into_field(task, name);
  get::set_edit_text(task, name);
  task->reqevent = field_event::enter;
  task->raise(flag::changed);
}

bool scanner_lead_typed() { return has_ended_with(*task_printer_block().pos.scanner_lead); }

void listen_for(char sign, std::span<const field> fields) {
  if (!sign) return;
  // A field that already ends on this sign is left as it is, so calling this again doesn't pile
  // signs up. Fields that the screen lacks are passed over.
  for (const field f : fields)
    if (const std::string ends = defined(f, screen::text::editor_text); f && ends.find(sign) == ends.npos)
      redefine(f, screen::text::editor_text, sign + ends);
}

void listen_for_scanner(std::span<const field> fields) {
  listen_for(*task_printer_block().pos.scanner_lead, fields);
}

std::string typed_with_star() {
  PWS* task = current_pws();
  if (star_typed()) get::take_star(task);
  return get::trimmed(task->edit_text);
}

void take_star_back() { get::take_star_back(current_pws()); }

// The document as it was when '*' opened the list of a field.
static thread_local struct {
  // Only compared with the address of a document, never followed. Null means that no list was
  // opened.
  const document_block* document;
  field at;
  bool held, changed, as_memorized;
  int edited_prompt;
} before_list;

void take_star_back(document_block& b) {
  take_star_back();
  // The note is used up even if it belongs to another document or field, so an old state can't be
  // put back later.
  if (std::exchange(before_list.document, nullptr) != &b || !before_list.at.is_current()) return;
  // A document that was loaded only because of the '*' is let go again. The flags are set after
  // this, so they hold whatever let_go does to them.
  if (b.stored_loaded && !before_list.held) let_go(b);
  b.changed = before_list.changed;
  b.as_memorized = before_list.as_memorized;
  b.edited_prompt = before_list.edited_prompt;
}

// By a key after which the user may stay there: what he has typed counts when he leaves the field.
static bool may_come_back() {
  constexpr int asking[] = {key::f2, key::f3, key::f4, key::f9, key::shift_f1 + 2};
  const PWS* task = current_pws();
  return is_abandoned() && (get::escapes(task) || std::ranges::count(asking, task->last_key));
}

// A new document, which has no address, may be changed at once; a stored one only when
// document_edited has got it loaded. The typed text survives that loading.
bool may_change(document_block& b) {
  PWS* task = current_pws();
  const bool shows_search = task->reqevent == field_event::special_key && task->last_key == key::shift_f1 + 3;
  if (shows_search && is_sought(b)) return false;
  const bool opens_list = star_typed() || std::string_view(task->edit_text).ends_with('*');
  // Taken before document_edited can alter these values. Without a star the document is null,
  // which also cancels an older note.
  before_list = {opens_list ? &b : nullptr,
                 {task->curprompt},
                 b.stored_loaded,
                 b.changed,
                 b.as_memorized,
                 b.edited_prompt};
  if (task->has(flag::changed)) {
    // Copied first, because loading the stored document may replace the edit text; afterwards text
    // and flag are both put back.
    const std::string typed = task->edit_text;
    document_edited(b);
    if (b.stored_loaded) {
      get::set_edit_text(task, typed);
      task->raise(flag::changed);
    }
  }
  if (task->has(flag::changed) && may_come_back()) return false;
  return !b.doc_address || b.stored_loaded;
}

// The mark outlives the visit to the field: is_refused and lines_accepted stop the filing for it
// later.
void refuse(refusal& mark, field where, int line) {
  mark = {where, line};
  where.go(line);
}

// "Find by" gives back what stood there.
void note_abandoned(refusal& mark) {
  const PWS* task = current_pws();
  const field f{task->curprompt};
  // Outside the lines the current line may be 0, but a mark counts from 1.
  const int line = std::max<int>(task->curline, 1);
  const bool is_put_back = task->last_key == key::f4 && f.link(line);
  if (was_edited() && !is_put_back) mark = {f, line};
}

// True means that the lookup went through and the caller can use the account, although getgl
// itself may have found none. On false there is nothing to take over, and the refusal tells
// whether something has to be put right.
bool look_up_account(document_block& b, refusal& refused, std::uint32_t how, composite_account& a,
                     const composite_account& usual) {
  const PWS* task = current_pws();
  const field f{task->curprompt};
  const int line = task->curline;
  if (task->reqevent == field_event::delete_line || !may_change(b)) return false;
  // The flag without a real edit comes from a line command, and then there is nothing to look up.
  // Without the flag the lookup goes on.
  if (!was_edited() && task->has(flag::changed)) return false;
  // Each new try starts clean; only what goes wrong from here on marks the field again.
  refused = {};
  if (is_abandoned()) {
    note_abandoned(refused);
    return false;
  }
  const bool listed = star_typed();
  // Not mentioned again, but it has to live until getgl has returned.
  const get::usual_centres of_document(usual);
  // The list was left with neither an account nor a centre chosen. That is no refusal, so the
  // document goes back to its state before the star.
  if (!getgl(how, &a) && listed && !a.centres[0]) {
    take_star_back(b);
    return false;
  }
  if (!get::status_has(lookup_bit::nothing_chosen)) return true;
  refuse(refused, f, line);
  return false;
}

// What was refused stays to be put right, without a link.
bool look_up_name(document_block& b, int kind, bool entered) {
  const field f{current_pws()->curprompt};
  if (is_abandoned() || !may_change(b)) return false;
  const bool listed = star_typed();
  // A name that is already linked is looked up again only when it was entered or a list was asked
  // for.
  if (f.link() && !entered && !listed) return false;
  // Copied now, since put_name below overwrites the field when the name is refused.
  const std::string typed = f.text();
  const mlDMA found = getnam(look_up::empty_ok, kind);
  if (!found && listed) {
    take_star_back(b);
    return false;
  }
  const bool refused = get::status_has(lookup_bit::nothing_chosen);
  put_name(f, refused ? 0 : found);
  if (refused) f.put_linked(typed, 0);
  return true;
}

std::string defined(field at, int column) { return text_in(current_pws()->screen_record, column, at); }

void redefine(field at, int column, const std::string& text) {
  if (!at) return;
  record_buffer* definition = current_pws()->screen_record;
  occ_put_text2(definition, column, at, text.c_str());
  const cursor_scope there(at);
  prompt_entry* const entry = there.task->entry(at);
  const std::uint8_t hidden = entry->hidden;
  // Carries the changed record over to the screen's entries, and would set the hidden state anew
  // as well.
  pokescreenarrays(definition);
  entry->hidden = hidden;  // it may stand on another page, under what is shown now
}

// Lines -----------------------------------------------------------------------------------------------------

static field item_of(const document_block& b) { return {static_cast<std::uint16_t>(b.common.item)}; }

int last_line(const document_block& b) {
  int line = 0;
  for (const std::uint16_t column : b.common.line_columns) line = std::max(line, field{column}.lines());
  while (line && is_blank(b, line)) --line;
  return line;
}

bool is_blank(const document_block& b, int line) {
  return std::ranges::all_of(b.common.line_columns,
                             [line](std::uint16_t column) { return field{column}.empty(line); });
}

bool is_in_lines(int prompt) {
  const PWS* task = current_pws();
  const prompt_entry *current = task->entry(task->curprompt), *other = task->entry(prompt);
  return current && other && current->group_head == other->group_head;
}
bool is_in_lines(const document_block& b) { return is_in_lines(b.common.item); }

static std::string too_many_lines(const document_lines& lines) {
  const std::string most = get::trimmed(get::pictured("###,###", lines.most));
  return lines.whose + (" can't have more than " + most) + " lines";
}

bool refuses_line(const document_block& b, int line) {
  const document_lines& lines = b.kind->lines;
  if (line <= lines.most) return false;
  show_alert(alert::plain, too_many_lines(lines).c_str());
  // Only a line at the end is removed. One with others below it stays, and lines_fit refuses the
  // document if there are still too many at filing.
  if (line >= last_line(b)) remove_line(b, line);
  PWS* task = current_pws();
  task->lower(flag::changed);
  field{task->curprompt}.go(line - 1);
  return true;
}

static bool is_quantity(const document_block& b, std::uint16_t column) {
  const std::span<const document_field> fields = b.kind->fields;
  // The prompts run parallel to the fields of the kind, so a position in one is an index into the
  // other. A column that isn't found gives the number of fields, which the next line rules out.
  const auto own = std::find(b.prompts, b.prompts + fields.size(), column) - b.prompts;
  return own < std::ssize(fields) && fields[own].search == found_by::quantity;
}

// Quantities alone are for nothing: the item was forgotten.
static bool names_goods(const document_block& b, int line) {
  return std::ranges::any_of(b.common.line_columns, [&](std::uint16_t column) {
    return !field{column}.empty(line) && !is_quantity(b, column);
  });
}

// Lines that were copied or inserted push others down, where nobody types. And whoever files too early would
// have an invoice of 0.00 in the books.
bool lines_fit(const document_block& b) {
  const document_lines& lines = b.kind->lines;
  if (!lines.whose) return true;  // the document has none to describe
  const int last = last_line(b);
  int named = last;
  while (named && !names_goods(b, named)) --named;
  // Documents whose lines are optional or still to come may be filed without any. If only
  // quantities are left, the cursor goes to the item that is missing, otherwise to the first
  // column.
  if (!named && !lines.optional && !b.lines_to_come)
    return refuse_filing((lines.whose + std::string(" has no lines")).c_str(),
                         last ? b.common.item : b.common.line_columns[0]);
  // Counts up to the last filled line, so lines with nothing but a quantity use up room too.
  return last <= lines.most || refuse_filing(too_many_lines(lines).c_str(), b.common.item, last);
}

// Reads the quantity and writes it back, so that it stands in the usual notation. An empty cell
// stays empty and doesn't become 0.
void tidy_quantity(field column, int line) {
  if (!column.empty(line)) column.put_quantity(column.quantity(line), line);
}

// Points after the first are dropped, from the end on: 1.2.3 becomes 1.23.
void tidy_seed_quantity(field quantity, int line) {
  std::string typed = quantity.text(line);
  while (std::ranges::count(typed, '.') > 1) typed.erase(typed.rfind('.'), 1);
  quantity.put(typed, line);
  tidy_quantity(quantity, line);
}

// The unnamed cursor_scope lives until the whole statement is done, so it still holds during the
// call. The two functions below rely on the same.
void insert_line(const document_block& b, int before) {
  CreateCoupledLine(cursor_scope(b.common.item).task, before);
}
void copy_line(const document_block& b, int line) { DupCoupledLine(cursor_scope(b.common.item).task, line); }
void remove_line(const document_block& b, int line) {
  DeleteCoupledLine(cursor_scope(b.common.item).task, line);
}

// In all columns of the list, with the values behind them.
void reorder_lines(int column_of_list, const std::vector<int>& lines) {
  const PWS* task = current_pws();
  const int head = task->entry(column_of_list)->group_head, count = static_cast<int>(lines.size());
  for (int prompt = 1; prompt <= task->maxprompt; ++prompt) {
    const prompt_entry* p = task->entry(prompt);
    if (!p || p->group_head != head) continue;
    const field f{static_cast<std::uint16_t>(prompt)};
    // Texts and links are both taken before the first write, because a line that is written may
    // still be the source of a later one.
    const column before(0, f);
    std::vector<mlDMA> links;
    for (int line = 1; line <= count; ++line) links.push_back(f.link(line));
    for (int line = 1; line <= count; ++line) {
      if (f.text(line) != before[lines[line - 1]]) f.put(before[lines[line - 1]], line);
      f.put_link(links[lines[line - 1] - 1], line);
    }
  }
}
void reorder_lines(const document_block& b, const std::vector<int>& lines) {
  reorder_lines(b.common.item, lines);
}

// With 5 lines and first_lines 2 the new order is 3, 4, 5, 1, 2. Nothing moves when there is
// nothing to put behind, or nothing to put it behind.
void put_behind(const document_block& b, int first_lines) {
  std::vector<int> lines(last_line(b));
  if (!first_lines || first_lines >= std::ssize(lines)) return;
  std::iota(lines.begin(), lines.end(), 1);
  std::ranges::rotate(lines, lines.begin() + first_lines);
  reorder_lines(b, lines);
}

// Takes the lines after the first few and puts them on top: with 5 lines, behind 3 and count 2
// give 4, 5, 1, 2, 3. The two numbers together must not exceed the last line, since the rotation
// would run past the end.
void put_first(const document_block& b, int behind, int count) {
  if (!behind || !count) return;
  std::vector<int> lines(last_line(b));
  std::iota(lines.begin(), lines.end(), 1);
  std::rotate(lines.begin(), lines.begin() + behind, lines.begin() + behind + count);
  reorder_lines(b, lines);
}

// Items -----------------------------------------------------------------------------------------------------

marks marks_of(const document_block& b, int line) {
  // The places 1, 2 and 3 behind the item must stay in step with put_item, which fills them.
  const field item = item_of(b);
  return {item.behind(1).link(line), item.behind(2).link(line), item.behind(3).link(line)};
}

void put_item(const document_block& b, mlDMA address, const marks& of, int line) {
  const field item = item_of(b);
  // The text is the item's number followed by a point and the number of each mark: item A1 with
  // serial 77 shows as A1.77. A mark whose record can't be read adds nothing to the text, but its
  // link is still kept.
  std::string text = get::number_of(T_ITEM, address);
  for (const mlDMA mark : of.all())
    if (const record_ptr r = get::read(T_AUX, mark))
      text += '.' + text_in(r.get(), inventoryaux::text::number);
  item.put_linked(text, address, line);
  item.behind(1).put_link(of.serial, line);
  item.behind(2).put_link(of.lot, line);
  item.behind(3).put_link(of.location, line);
}

bool is_refused(const refusal& mark, const std::string& why) {
  if (mark.where) refuse_filing(why.c_str(), mark.where, mark.line);
  return mark.where;
}

// A refused item moves down with its line, where nobody knows of it any more.
bool lines_accepted(const document_block& b, const refusal& account, const refusal& item,
                    const std::string& begins) {
  if (is_refused(account, begins + "Account error")) return false;
  const field items = item_of(b);
  // A marked item gives its line directly. Without a mark the search runs upwards from the last
  // line for an item that has text but no link, and 0 means that there is none.
  int wrong = item.where ? item.line : last_line(b);
  while (!item.where && wrong && (items.empty(wrong) || items.link(wrong))) --wrong;
  return !wrong || refuse_filing((begins + "Inventory error").c_str(), items, wrong);
}

// One of the given flags is enough; they needn't all be set. The same goes for the kinds in
// is_kind.
bool has_flag(const record_ptr& item, std::uint32_t flags) {
  return fixed_int(item.get(), inventory::fixed::flags) & flags;
}

bool is_kind(const record_ptr& item, std::uint32_t kinds) {
  return fixed_int(item.get(), inventory::fixed::kind) & kinds;
}

// The no_stock flag doesn't settle it alone: an item that has the flag and also components still
// counts as kept in stock.
bool is_kept_in_stock(const record_buffer* item) {
  return !(fixed_int(item, inventory::fixed::flags) & inventory::flags::no_stock) || is_made_of_others(item);
}

// Needs both the flag and a first component. An item with components but without the flag is not
// one of these.
bool is_made_of_others(const record_buffer* item) {
  return fixed_int(item, inventory::fixed::flags) & inventory::flags::no_stock &&
         occ_value(item, inventory::value::components, 1);
}

// Role n in the part numbers belongs to the name at n in the role names, so both must keep the
// same order. The first match decides, and 0 means that no grower is given.
mlDMA grower_of(mlDMA address) {
  const record_ptr item = get::read(T_ITEM, address);
  const column roles(item.get(), inventory::text::part_numbers);
  for (int n = 1; n <= roles.lines(); ++n)
    if (get::same_text(roles[n], "NURSERY")) return occ_value(item.get(), inventory::value::role_names, n);
  return 0;
}

// Accounts are stored in pairs, the centre right after its account: place 3 takes the account from
// 3 and its centre from 4. company_account reads the defaults in the same way.
composite_account account_of_item(const record_buffer* item, int place) {
  return {occ_value(item, inventory::value::accounts, place),
          {occ_value(item, inventory::value::accounts, place + 1)}};
}

// The first mark that is set decides, even when its record names no centre; later marks aren't
// asked then.
mlDMA centre_of(const marks& of) {
  for (const mlDMA mark : of.all())
    if (mark) return occ_value(get::read(T_AUX, mark).get(), inventoryaux::value::centre, 1);
  return 0;
}

// Amounts ---------------------------------------------------------------------------------------------------

static std::uint16_t day_of(const document_block& b) {
  return field{static_cast<std::uint16_t>(b.common.date)}.day();
}

// The conversion goes by the document's date. Without foreign currency the value comes back
// unchanged.
static amount converted(const document_block& b, amount value, int direction) {
  if (current_pws()->has(flag::foreign_currency))
    fx_convert(b.database, day_of(b), nullptr, &value, direction);
  return value;
}

amount in_home_currency(const document_block& b, amount value) { return converted(b, value, fx::to_home); }
amount in_document_currency(const document_block& b, amount value) {
  return converted(b, value, fx::to_document);
}

// The twin stands behind the field and holds the amount in home currency, multiplied by
// fx::twin_factor. Code that writes the amount directly has to call this, or the twin keeps the
// old value.
void keep_twin(const document_block& b, field f, int line) {
  fx_prompt_store(b.database, day_of(b), f, line);
}

// An amount that stays keeps its twin, which may be more exact than it could be worked out again.
void put_money(const document_block& b, field f, amount value, int line) {
  // An empty cell isn't taken for 0, so a 0 is still written there.
  if (!f.empty(line) && f.number(line) == value) return;
  f.put_number(value, line);
  keep_twin(b, f, line);
}

// Here the value is in home currency, unlike in put_money. It is written as it is, and
// fx_prompt_show then turns it into what the document shows.
void put_home_money(const document_block& b, field f, amount value, int line) {
  f.put_number(value, line);
  fx_prompt_show(b.database, day_of(b), f, line);
}

// The home amounts stay and those of the document are worked out from them again. Lines with an
// empty twin have nothing to work from and are left alone.
void keep_home_money(const document_block& b, field f) {
  if (!f || !current_pws()->has(flag::foreign_currency)) return;
  const field twin = f.behind(1);
  for (int line = f.lines(); line; --line)
    if (!twin.empty(line)) put_home_money(b, f, rounded_quotient(twin.number(line), fx::twin_factor), line);
}

// The twin is renewed as well, or the old home amount would stay behind an empty cell.
void clear_money(const document_block& b, field f, int line) {
  f.put("", line);
  keep_twin(b, f, line);
}

// A 0 leaves the cell empty instead of showing 0.00.
void put_money_or_none(const document_block& b, field f, amount value, int line) {
  if (value)
    put_money(b, f, value, line);
  else
    clear_money(b, f, line);
}

// Names and the company -------------------------------------------------------------------------------------

void put_name(field f, mlDMA address, int line) {
  // If the address gives no code, the link is cleared too, so that no unseen name stays behind an
  // empty field.
  const std::string code = get::number_of(T_NAME, address);
  f.put_linked(code, code.empty() ? 0 : address, line);
}

// An owner whose record can't be read turns the question into one about whom it doesn't belong to.
// The deed follows a full stop, so it has to begin like a sentence.
bool takes_anothers(mlDMA owner, const char* what, const char* whom, const char* deed) {
  const record_ptr name = get::read(T_NAME, owner);
  const std::string question = what +
                               (name ? " belongs to " + text_in(name.get(), name::text::name)
                                     : " doesn't belong to " + std::string(whom)) +
                               ". " + deed + " anyway";
  return ask_yes_no(message::plain, question.c_str());
}

// The separator appears only between two parts that both have text, so an address without a state
// or a city gets no stray comma or double blank.
static std::string joined(const std::string& a, const char* between, const std::string& b) {
  return a.empty() || b.empty() ? a + b : a + between + b;
}

std::string address_line(const record_buffer* r) {
  const auto part = [&](int field) { return text_in(r, field); };
  const std::string place =
      joined(joined(part(name::text::city), " ", part(name::text::state)), " ", get::postal_code_of(r));
  return joined(joined(part(name::text::name), ", ", part(name::text::address)), ", ", place);
}

static void put_list(field f, const std::string& list) {
  occ_put_text2(current_pws()->screen_record, screen::text::default_text, f, list.c_str());
}

// Without braces around the name: like names that aren't in the list, the field shows the chosen one's code.
void list_names(field f, const record_buffer* owner, int value, bool fill_only_one, const name_list& wanted) {
  // An entry that would bring the list to this length is left out whole, and so are the names
  // after it.
  constexpr std::size_t longest_list = 3999;
  if (!f) return;
  std::string list = wanted.has_addresses ? ";" : "";
  int count = 0;
  // Ends at the first place without a readable name, so names behind a gap aren't listed.
  while (const record_ptr r = get::read(T_NAME, occ_value(owner, value, count + 1))) {
    const std::string entry =
        text_in(r.get(), name::text::code) + "; - " +
        (wanted.has_addresses ? address_line(r.get()) : text_in(r.get(), name::text::name));
    if (list.size() + entry.size() >= longest_list) break;
    list = joined(list, get::line_break, entry);
    ++count;
  }
  // A single name, too few for a list, goes straight into the field if the caller wants that and
  // nothing is linked there yet.
  if (count == 1 && wanted.from > 1 && fill_only_one && !f.link()) put_name(f, occ_value(owner, value, 1));
  // With too few names the list is emptied, so that the one of an earlier owner doesn't stay.
  put_list(f, count >= wanted.from ? list : "");
}

void forget_names(field f) {
  if (f) put_list(f, "");
}

// Every document's block begins alike, the job's too.
mlDMA opening_job() {
  const PWS* opener = current_pws()->parent_pws;
  // Only a task opened from the JOB screen has a job to give. Any other opener, or none, gives 0,
  // as does a job screen without its block.
  if (!opener || text_compare_nocase(opener->screen_name, "JOB")) return 0;
  const auto* job = static_cast<const document_block*>(opener->module_blocks[M_JOB]);
  return job ? job->doc_address : 0;
}

std::string company_text(const document_block& b, int place) {
  return text_in(b.system_defaults, defaults::text::settings, place);
}

composite_account company_account(const document_block& b, int place) {
  return {occ_value(b.system_defaults, defaults::value::accounts, place),
          {occ_value(b.system_defaults, defaults::value::accounts, place + 1)}};
}

std::uint32_t costing_rule(const document_block& b) { return get::costing_rule(b.system_defaults); }

mlDMA work_in_progress(const document_block& b, const record_buffer* job) {
  // The job's own account goes first, and the company's is asked for only when the job has none.
  if (const mlDMA own = occ_value(job, job::value::wip_account, 1)) return own;
  return account_of_progress(b.system_defaults, false);
}

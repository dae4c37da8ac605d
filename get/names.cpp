// The look-up of customers, vendors, employees and other names.
#include <span>
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "boxes.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "keyin/keyin.h"
#include "row_list.h"
#include "tables/name.h"
#include "text_walk.h"

using namespace get;

namespace {

// By name_kind
constexpr struct {
  // What the user types behind a slash to choose the kind, as in "SMITH/C".
  char letter;
  std::uint16_t kind_bit, dormant_bit;
  // The last two are null where a kind has no such message; is_dormant is tested before use,
  // is_not isn't.
  const char *screen, *wait_setting, *is_dormant, *is_not;
} kinds[] = {
    {0, 0, name::flags::dormant, "NAME", "NAMEBOX_WAIT"},
    {'C', name::flags::customer, name::flags::customer_dormant, "AR", "CUSTBOX_WAIT",
     "This customer is dormant.", " is not a customer"},
    {'V', name::flags::vendor, name::flags::vendor_dormant, "AP", "VENDBOX_WAIT", "This vendor is dormant.",
     " is not a vendor"},
    {'E', name::flags::employee, name::flags::employee_dormant, "EMP", "EMPBOX_WAIT", nullptr,
     " is not an employee"},
    {'S', name::flags::other, name::flags::other_dormant, "NAME", "NAMEBOX_WAIT"},
};

// The links to a name's customer, vendor and employee records are its values 1, 2 and 3.
bool is_of_kind(const record_buffer* r, int kind) { return occ_value(r, kind, 1); }

// With a kind to prefer, the list is built in two passes, own_kind and then other_kinds; otherwise
// one pass takes all.
enum class listing { all, own_kind, other_kinds };

struct name_search {
  PWS* task;
  // Belongs to the task and outlives this search: what a typed name sets here still holds for a
  // later direct look-up.
  get_block& state;
  std::uint32_t flags;
  int asked_kind;  // by the caller
  int kind;        // or by the user, with a letter
  // Stays empty when nothing was found or the user has just added the name; then there is no box
  // and no check of the kind.
  record_ptr found;

  void take_typed_text();
  mlDMA search();
  mlDMA pick(const std::string& text) const;
  mlDMA show(mlDMA);
  void check_kind() const;

 private:
  int count_matches(int index, const std::string& key, mlDMA& remembered) const;
  bool key_is_wanted(index_handle by_name, const std::uint8_t* key, listing) const;
  bool is_marked(const record_buffer*) const;
  bool is_listed(const record_buffer*, listing) const;
  void add_runs(pick_source&, const std::string& key, listing) const;
  void show_box() const;
};

// "SMITH/C*" becomes "SMITH*" with the kind set to customer. The star is taken off first, as
// cutting at the slash would lose it, and is put back at the end.
void name_search::take_typed_text() {
  std::string text = task->edit_text;
  const bool star = text.ends_with('*');
  if (star) text.pop_back();
  state.names_typed = true;
  state.dormant_names_ok = task->has(flag::dormant_ok);
  state.kind_filter_on = global.option_flags & option_bit::name_kind_filter;
  if (const std::size_t slash = text.find('/'); slash != std::string::npos) {
    // Starts behind the entry for any kind, whose letter is 0: a text that ends in its slash reads
    // a 0 here and would match it. "SMITH/" thus finds no kind, and searches all names, dormant
    // ones included.
    const auto named =
        std::find_if(kinds + 1, std::end(kinds), [&](const auto& k) { return k.letter == text[slash + 1]; });
    state.kind_filter_on = named != std::end(kinds);
    kind = state.kind_filter_on ? static_cast<int>(named - kinds) : name_kind::any;
    if (!state.kind_filter_on) state.dormant_names_ok = true;
    text.resize(slash);
  }
  set_edit_text(task, trimmed(star ? text + '*' : text));
}

// The search ------------------------------------------------------------------------------------------------

// Up to two.
int name_search::count_matches(int index, const std::string& key, mlDMA& remembered) const {
  int count = 0;
  text_walk walk(T_NAME, index, key);
  for (mlDMA at; count < 2 && (at = walk.next());) {
    const record_ptr r = read(T_NAME, at);
    if (!r) break;
    // A code counts whatever the kind of its name; check_kind reports the wrong kind afterwards.
    // In the other indexes such names are passed over.
    if (index != name::index::code && kind && state.kind_filter_on && !is_of_kind(r.get(), kind)) continue;
    remembered = at;
    ++count;
  }
  return count;
}

// Tries the key by code, name and word, then with a star, then shortened. A single match is final
// only while the key hasn't been shortened; after that it has to be confirmed in the list.
mlDMA name_search::search() {
  std::string key = cut(task->edit_text, 199);
  const auto offer = [&] {
    const mlDMA chosen = pick(key);
    if (chosen) set_edit_text(task, number_of(T_NAME, chosen));
    return chosen;
  };
  mlDMA remembered = 0;
  for (bool shortened = false;;) {
    for (const int index : {name::index::code, name::index::search_name, name::index::word}) {
      const int count = count_matches(index, key, remembered);
      if (count == 1 && !shortened) {
        set_status(lookup_bit::one_record);
        return remembered;
      }
      // A count of 1 can only get here with a shortened key. Several matches open the list too,
      // except in a direct look-up or when the user is leaving: those go on with the last match
      // remembered.
      if (count == 1 || (count && !escapes(task) && !(flags & look_up::direct))) return offer();
      // The code index is exempt, so a search by name always follows it. With give_up the word
      // index and wider keys are not tried.
      if (index != name::index::code && (remembered || flags & look_up::give_up)) return remembered;
    }
    if (is_widest(key)) return remembered;
    if (key.find('*') == std::string::npos) {
      key += '*';
    } else if (key.size() > 3) {
      shorten(key);
      shortened = true;
    } else {
      // "AB*" still opens the list, "A*" gives up: its key[2] is the terminating null, which may
      // be read.
      return key[2] == '*' ? offer() : remembered;
    }
  }
}

// The list --------------------------------------------------------------------------------------------------

// Keys of the index by name carry the name's flags: most that aren't wanted needn't be read.
bool name_search::key_is_wanted(index_handle by_name, const std::uint8_t* key, listing pass) const {
  // This sees the key alone, so is_listed has to test again what the record says. For any kind
  // nothing is ruled out here.
  constexpr int flags_segment = 3;
  if (!kind) return true;
  const std::uint64_t bits = number_in_key(by_name, key, flags_segment);
  if (!state.dormant_names_ok && bits & kinds[kind].dormant_bit) return false;
  return pass == listing::all || (pass == listing::own_kind) == ((bits & kinds[kind].kind_bit) != 0);
}

bool is_other_by_itself(const record_buffer* r, int kind) {
  return kind == name_kind::other && !text_in(r, name::text::other_by_link).starts_with('Y');
}

// Such names get the red star in the list and make up the pass for the own kind.
bool name_search::is_marked(const record_buffer* r) const {
  return kind && (is_other_by_itself(r, kind) || is_of_kind(r, kind));
}

// Tests dormancy and kind in full, because the runs by code and by word have no key test before
// them.
bool name_search::is_listed(const record_buffer* r, listing pass) const {
  if (!state.dormant_names_ok && (fixed_int(r, name::fixed::flags) & kinds[kind].dormant_bit ||
                                  same_text(text_in(r, name::text::status), "INACTIVE")))
    return false;
  if (flags & name_look_up::no_customers && is_of_kind(r, name_kind::customer)) return false;
  if (!kind) return true;
  const bool marked = is_marked(r);
  if (!is_other_by_itself(r, kind) && pass == (marked ? listing::other_kinds : listing::own_kind))
    return false;
  // With own_employees_only on, a marked name that is linked to an employee is listed only for
  // users who may access that employee.
  const mlDMA employee = occ_value(r, name::value::employee, 1);
  return !marked || !employee || !(global.option_flags & option_bit::own_employees_only) ||
         user_may_access(employee);
}

// All names come each once, in the order of their names.
void name_search::add_runs(pick_source& from, const std::string& key, listing pass) const {
  const bool all_names = key.starts_with('*');
  const index_handle by_name = index_in(T_NAME, name::index::search_name);
  // Both lambdas are kept in the runs and called after this function has returned, so they copy
  // the index and the pass instead of referring to them.
  const auto takes_key = [=, this](const std::uint8_t* element) {
    return (!all_names || index_sub(by_name, element) <= 1) && key_is_wanted(by_name, element, pass);
  };
  const auto takes = [=, this](record_buffer* r) { return is_listed(r, pass); };
  from.runs.push_back({by_name, key, takes_key, takes});
  // The code and word indexes would bring the same names a second time.
  if (all_names) return;
  for (const int index : {name::index::code, name::index::word})
    from.runs.push_back({index_in(T_NAME, index), key, {}, takes});
}

// False once nothing more may be dropped: "ABC*" is still shortened, "AB*" isn't. The loops in
// pick end by this.
bool widen(std::string& key) {
  if (key[0] == '*' || is_widest(key) || key.size() <= 3) return false;
  shorten(key);
  return true;
}

// The names of the kind come first, then the others. Each search is widened until it finds one.
mlDMA name_search::pick(const std::string& text) const {
  if (escapes(task)) return 0;
  row_list list("Names", "name",
                {{"ID No.", 100, shown_as::key},
                 {"", 15},
                 {"Name", 250},
                 {"Address", 150},
                 {"City", 100},
                 {"St", 25},
                 {"Zip", 65}});
  pick_source from{.database = current_database()};
  for (const int index : {name::index::code, name::index::search_name, name::index::word})
    from.finds_by.push_back(index_in(T_NAME, index));
  from.rows = [this](record_buffer* r, std::vector<pick_row>& rows) {
    rows.push_back(
        {.value = head_of(r)->address,
         .cells = {text_in(r, name::text::code), is_marked(r) ? "{{s=24,v2,c=red}}*{{s=,v-2,c=}}" : "",
                   text_in(r, name::text::name), text_in(r, name::text::address),
                   text_in(r, name::text::city), text_in(r, name::text::state),
                   text_in(r, name::text::postal_code)}});
  };
  std::string key = with_star(cut(text, 39));
  const bool own_first = state.kind_filter_on && kind;
  do {
    from.runs.clear();
    add_runs(from, key, own_first ? listing::own_kind : listing::all);
    if (has_rows(from)) break;
    // Runs that found nothing are dropped, so that the count taken below covers only runs of the
    // kind that have rows.
    from.runs.clear();
  } while (!ctrlc() && widen(key));
  // The others start from the key at which the search for the kind stopped, which may already be
  // wider than the typed one.
  if (own_first && !setting_begins("CVE ONLY", 'Y')) {
    const int first = static_cast<int>(from.runs.size());
    add_runs(from, key, listing::other_kinds);
    while (widen(key)) {
      const int narrower = static_cast<int>(from.runs.size());
      add_runs(from, key, listing::other_kinds);
      // Wider runs count only if the narrower ones for the others find nothing. With three runs of
      // the kind and three for the others, runs 6 to 8 stand in for 3 to 5.
      for (pick_run& wider : std::span(from.runs).subspan(narrower)) wider.instead_of = {first, narrower};
    }
  }
  return list.choose(from);
}

// After the search ------------------------------------------------------------------------------------------

void name_search::show_box() const {
  // Goes by the caller's kind, not by a letter the user typed: a customer field shows the
  // customer's lines whatever was searched for.
  const bool trades = asked_kind == name_kind::customer || asked_kind == name_kind::vendor;
  bool has_notes = false;
  const std::string text = with_backslashes(
      name_box_text(found.get(), trades ? asked_kind : name_kind::any, state.employee_box, &has_notes));
  // Only a name with notes makes the user wait, and only where the setting for this kind asks for
  // it.
  if (!has_notes || state.report_selection || !setting_begins(kinds[asked_kind].wait_setting, 'Y', -1)) {
    show_message(flags | message::about_record, text.c_str(), 0, 0, "", "");
    return;
  }
  // Kept because the question takes keys of its own; the caller still has to see the event that
  // led here.
  const std::uint16_t event = task->reqevent;
  const std::string question = text + line_break + "Press {Y} to continue.*";
  for (char answer[2] = ""; *answer != 'Y';) {
    ask_text(flags | message::about_record, question.c_str(), 0, 0, answer, "Y", 1);
    // In these states no answer can be expected, and without the break the loop might never end.
    if (!task->task_window || task->has(flag::quiet) || is_closing(task) || global.shutdown_state) break;
  }
  task->reqevent = event;
}

// Gives the name that the look-up ends with: the user may add one.
mlDMA name_search::show(mlDMA at) {
  if (is_closing(task)) return at;
  if (!at) {
    if (!may_ask_to_add(task) || !wants_to_add(flags, "?Name not found - add it now")) return 0;
    // May give 0 again. `found` isn't read for an added name, so its box doesn't open.
    at = add_record(task, kinds[kind].screen);
  } else if ((found = read(T_NAME, at))) {
    if (!(flags & look_up::no_box) && !task->has(flag::driven)) show_box();
    if (has_status_letter(found.get(), "B") && is_firm("SORVEN"))
      show_alert(alert::plain, "Customer is Direct Sale");
    if (escapes(task)) {
      delay_ms(100);
      unhelp();
    }
  }
  if (const std::string id = number_of(T_NAME, at); !id.empty() && !(flags & look_up::keep_field)) {
    put_into_field(task, id);
    // In a report selection edit_text is left alone, because showname puts it back into the field
    // afterwards.
    if (!state.report_selection) set_edit_text(task, id);
  }
  return at;
}

// A wrong kind marks the look-up as nothing chosen, which look_up_name turns into a refusal unless
// no_rules is set. A dormant name only raises an alert.
void name_search::check_kind() const {
  if (!found || !kind) return;
  if (!is_of_kind(found.get(), kind)) set_status(lookup_bit::other_kind | lookup_bit::nothing_chosen);
  if (!state.dormant_names_ok && kinds[kind].is_dormant &&
      fixed_int(found.get(), name::fixed::flags) & kinds[kind].dormant_bit)
    show_alert(alert::once_here, kinds[kind].is_dormant);
}

mlDMA look_up_name(PWS* task, std::uint32_t flags, int kind) {
  if (star_typed(task, flags)) take_star(task);
  if (!*task->edit_text) {
    if (!(flags & look_up::empty_ok)) set_status(lookup_bit::nothing_chosen);
    end_look_up(task, flags & (look_up::empty_ok | look_up::no_rules));
    return 0;
  }
  name_search s{task, block(), flags, kind, kind};
  if (!s.state.names_typed && flags & look_up::direct)
    s.state.dormant_names_ok = setting_begins("HIDE DORMANT", 'Y');
  // Has to come before take_typed_text, which compares the letter behind the slash with capitals.
  text_upper(task->edit_text);
  if (!(flags & look_up::direct)) s.take_typed_text();
  mlDMA at = 0;
  // A typed wildcard goes straight to the list; a direct look-up searches even then.
  if (flags & look_up::direct || !has_wildcard(task->edit_text))
    at = s.show(s.search());
  else if (!escapes(task))
    at = s.show(s.pick(task->edit_text));
  s.check_kind();
  if (!(flags & (look_up::no_rules | look_up::empty_ok)) && !status_has(lookup_bit::one_record))
    set_status(lookup_bit::nothing_chosen);
  const bool refused = status_has(lookup_bit::nothing_chosen) && !(flags & look_up::no_rules);
  end_look_up(task, !refused && (at || takes_any_text(flags)));
  return at;
}

// Pass only kinds that have an is_not text, since it is appended to the number without a test.
mlDMA name_field(int kind) {
  PWS* task = current_pws();
  // Asked before getnam, which may change the state that this is read from.
  const bool untouched = leaves_by_key(task);
  const mlDMA at = getnam(0, kind);
  if (at && status_has(lookup_bit::other_kind))
    show_alert(alert::plain, (number_of(T_NAME, at) + kinds[kind].is_not).c_str());
  // getnam gives 0 for a field that is merely left by a key, and storing that would wipe out a
  // link nobody has touched. After a change 0 is stored, which clears the link.
  if (task->work_record && !(untouched && !task->has(flag::changed)))
    occ_put_value(0, task->curprompt, std::max<int>(task->curline, 1), at);
  return at;
}

}

mlDMA getnam(std::uint32_t flags, int kind) {
  PWS* task = current_pws();
  // Callers read the status after the call, so nothing of an earlier look-up may remain.
  global.lookup_status() = 0;
  // The kind is used as an index into the table, so a value outside it has to be caught here.
  if (kind < 0 || kind > name_kind::other) kind = name_kind::any;
  const mlDMA at = leaves_by_key(task) ? 0 : look_up_name(task, flags, kind);
  global.global_handover = 0;
  return at;
}

mlDMA getar() { return name_field(name_kind::customer); }
mlDMA getap() { return name_field(name_kind::vendor); }
mlDMA getemp() { return name_field(name_kind::employee); }

void showname() {
  PWS* task = current_pws();
  if (!is_selection_to_check(task)) return close_box_of_empty_field(task);
  const flag_scope no_question(task, flag::no_add_question);
  // A digit from 0 to 3 in the request names the kind; otherwise the call's argument does, and
  // getnam takes one out of range as any kind.
  const char digit = *task->request_text;
  const int kind = digit >= '0' && digit <= '3' ? digit - '0' : static_cast<int>(task->call_argument);
  constexpr std::uint32_t plain_box = 2;
  // Must be reset after the call: the block is kept for the task, and later boxes would no longer
  // wait.
  block().report_selection = true;
  getnam(look_up::direct | look_up::empty_ok | look_up::no_rules | plain_box, kind);
  block().report_selection = false;
  // The look-up may have put the name's number into the field; this brings back the text of the
  // selection.
  put_into_field(task, task->edit_text);
}

// The flag is set just around the call, so that the next box of a name shows its second phone
// again.
void showname_emp() {
  block().employee_box = true;
  showname();
  block().employee_box = false;
}

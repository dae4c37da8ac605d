// The look-up of ITEM.SERIAL.LOT.LOCATION. Serial numbers, lots and locations are "marks" here; users know
// them as auxiliary records.
#include "items.h"

#include <optional>
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "boxes.h"
#include "key_codes.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "text_walk.h"

using namespace get;

// Turns a typed text such as ITEM.SERIAL.LOT.LOCATION into the addresses of an item and its marks,
// and writes the full numbers back into the field. getinv runs the look-up: an item_search splits
// the text and holds what was found, and a text_search resolves each part by walking the indexes,
// widening the key or opening a pick list. With an item and a wanted quantity or marks at hand,
// the stock may then be offered for choice, which can change the marks and lower the quantity.
// showinv uses the same path to show the box for a field, and dspinventory goes the other way,
// from addresses to text. The look-up's status is shared through the global state, so it is
// cleared first and the look-up is ended last.
bool get::filters_by_category() {
  constexpr const char* screens[] = {"BQ", "VB", "RECEIVER", "KO", "NV", "QUOTE"};
  return std::ranges::any_of(screens, [](const char* screen) { return is_screen(screen); });
}

// Empty on all other screens, which callers take as no filter.
std::string get::category_filter() {
  return filters_by_category() ? cut(setting("INVENTORY CATEGORY KEY"), 39) : "";
}

// Returns 0 when there is no customer to hold to, and the searches then accept marks of any
// customer.
mlDMA get::sharpening_customer() {
  if (!global.sharpening || !(is_screen("KO") || is_screen("NV"))) return 0;
  const int customer = find_label("NM");
  return customer ? occ_value(0, customer, 1) : 0;
}

bool get::is_labour(const record_buffer* item) {
  // Both flags must be set, hence the comparison with the whole mask instead of a test for any
  // bit.
  constexpr std::int64_t both = inventory::flags::no_stock | inventory::flags::labour;
  return (fixed_int(item, inventory::fixed::flags) & both) == both &&
         same_text(text_in(item, inventory::text::category), "LABOR");
}

// A lot or location that names no item serves them all.
bool get::belongs_to(const record_buffer* mark, mlDMA item) {
  // The first two places decide whether a mark names an item at all. A serial that names none
  // belongs to nothing.
  if (!occ_value(mark, inventoryaux::value::items, 1) && !occ_value(mark, inventoryaux::value::items, 2))
    return !(fixed_int(mark, inventoryaux::fixed::flags) & inventoryaux::flags::serial);
  return occ_locate_value(mark, inventoryaux::value::items, item);
}

namespace {

// One text --------------------------------------------------------------------------------------------------

// Finds an item, or a mark of the request's item.
struct text_search {
  // One object resolves one part of the text. The request says whether that is an item or a mark,
  // and with it which table is searched.
  text_search(PWS* t, item_request request) : task(t), asked(request) {}
  PWS* task;
  item_request asked;
  mlDMA mark_row = 0;  // chosen in the list together with the item

  mlDMA find(std::string& text);

 private:
  // The count includes records that were found but may not be taken. A count of 1 with nothing
  // passed therefore ends the search without a result, instead of widening it.
  struct matches {
    int count = 0;
    mlDMA passed = 0;    // the last one that may be taken
    bool exact = false;  // it's the one
  };
  table_slot table() const { return asked.of_marks ? T_AUX : T_ITEM; }
  bool may_list() const { return !escapes(task) && !(asked.flags & look_up::direct); }
  mlDMA offer(const std::string& key) { return item_pick_list(asked, key, &mark_row); }
  bool passes(int index, const record_ptr&) const;
  matches walk_index(int index, const std::string& key);
  bool is_code_of_another(mlDMA item, const std::string& number) const;
  mlDMA search(std::string key);
  mlDMA find_direct(const std::string& text);

  std::string category;
  mlDMA key_item = 0, key_customer = 0;  // what the key of a mark must name; 0: any
  bool ambiguous = false;                // a single match is shown in the list all the same
  std::optional<std::int64_t> foreign;   // the kind of a mark that was found, but is another item's
};

// Serials may differ, since just lot and location are compared. An item without stock counts as
// lying in one place; the first entry isn't touched then.
bool lies_in_one_place(const record_buffer* item) {
  const stock entries = stock_of(item);
  return std::ranges::all_of(entries, [&](const stock_entry& e) {
    return e.of.lot == entries[0].of.lot && e.of.location == entries[0].of.location;
  });
}

bool text_search::passes(int index, const record_ptr& r) const {
  if (asked.of_marks) return true;
  // The category limits matches by a word alone. Whoever types the number or the bar code gets the
  // item whatever its category.
  if (index == inventory::index::word && !category.empty() &&
      !holds(category, text_in(r, inventory::text::category)))
    return false;
  return !(asked.flags & item_look_up::labour_only) || is_labour(r.get());
}

// A word of the description, or a bar code, settles nothing while another item has it too. But a new item may
// have taken a dormant one's bar code over.
text_search::matches text_search::walk_index(int index, const std::string& key) {
  constexpr int item_segment = 2, customer_segment = 3;
  text_walk walk(table(), index, key);
  if (asked.of_marks && index == inventoryaux::index::number) {
    walk.search.numbers[item_segment] = key_item;
    walk.search.numbers[customer_segment] = key_customer;
    // One bit for each key segment that must match: an item alone gives 1 << 2 = 4, an item and a
    // customer 4 | 8 = 12.
    walk.search.asked = (key_item != 0) << item_segment | (key_customer != 0) << customer_segment;
  }
  mlDMA dormant = 0;
  matches m;
  for (mlDMA at; m.count < 2 && (at = walk.next());) {
    const record_ptr r = read(table(), at);
    // An item can turn up again under another key of the same index and must not count as a second
    // match.
    if (!r || at == m.passed) continue;
    // Set anew for each record and left standing after the walk, so a list opened next knows that
    // a bar code was typed.
    asked.by_code = !asked.of_marks && index == inventory::index::part_number && walk.key_is(key);
    if (asked.by_code && fixed_int(r.get(), inventory::fixed::flags) & inventory::flags::dormant) {
      dormant = at;
      continue;
    }
    if (asked.of_marks && asked.item && !belongs_to(r.get(), asked.item)) {
      // Not counted, so the search goes on. The kind is kept so that find_direct can say why
      // nothing was found.
      foreign = fixed_int(r.get(), inventoryaux::fixed::flags);
      continue;
    }
    ++m.count;
    if (!passes(index, r)) continue;
    m.passed = at;
    // Once a list is certain to be shown, an exact match no longer ends the walk.
    if (ambiguous) continue;
    // A match by the beginning of a key is doubtful if the item lies in several places. An exact
    // item number, or any exact key where no list may open, is the answer at once.
    if (!walk.key_is(key))
      ambiguous = !asked.of_marks && !lies_in_one_place(r.get());
    else if (index == inventory::index::number || !may_list())
      return {1, at, true};
  }
  // A dormant item with this bar code is used if no other item was counted.
  return !m.count && dormant ? matches{1, dormant, true} : m;
}

// Whose number is another one's bar code: nobody can tell which of them was scanned. What another module
// types into an unseen screen is a number.
bool text_search::is_code_of_another(mlDMA item, const std::string& number) const {
  if (!looks_scanned(number) || task->has(flag::quiet) || task->has(flag::driven)) return false;
  text_walk walk(T_ITEM, inventory::index::part_number, number);
  // Dormant items don't count as rivals here, in line with walk_index, which prefers the active
  // item.
  while (const mlDMA at = walk.next())
    if (at != item && walk.key_is(number) &&
        !(fixed_int(read(T_ITEM, at).get(), inventory::fixed::flags) & inventory::flags::dormant))
      return true;
  return false;
}

// Tries three indexes with the key as typed, then loosens it step by step. For mark "AB12" of an
// item: first under that item, then under any, then "AB12*", and after that ever shorter keys,
// again under the item. The widest key ends it.
mlDMA text_search::search(std::string key) {
  key_item = asked.item;
  key_customer = asked.of_marks ? sharpening_customer() : 0;
  for (bool shortened = false;;) {
    for (const int index : {1, 2, 3}) {
      const matches m = walk_index(index, key);
      if (m.exact && !asked.of_marks && index == inventory::index::number && may_list() &&
          is_code_of_another(m.passed, key)) {
        // The list is to show both the item with this number and the one with this bar code, so it
        // is opened as for a code.
        asked.by_code = true;
        return offer(key);
      }
      if (m.count > 1) return may_list() ? offer(key) : 0;
      if (m.count && m.passed && !m.exact && ambiguous && may_list()) return offer(key);
      // A match for a shortened key isn't what was typed, so it isn't reported as the one record.
      if (m.passed && !shortened) set_status(lookup_bit::one_record);
      // With give_up the search ends after the first index, whether or not it found something.
      if (m.count || asked.flags & look_up::give_up) return m.passed;
    }
    if (is_widest(key)) return 0;
    if (key.find('*') != std::string::npos) {
      shorten(key);
      // The steps before dropped the item from the key, so it is put back: a shortened text would
      // match too many marks of other items.
      key_item = asked.item;
      key_customer = 0;
      shortened = ambiguous = true;
    } else if (key_item) {
      // The key names just a mark's first item. Dropping the demand finds lots that serve several
      // items and also those of another item, which walk_index then notes as foreign.
      key_item = 0;
    } else {
      key += '*';
    }
  }
}

mlDMA text_search::find_direct(const std::string& text) {
  using is = inventoryaux::flags;
  category = asked.of_marks ? "" : category_filter();
  // What an earlier search left behind would otherwise force a list or give a wrong reason for
  // failing.
  ambiguous = false;
  foreign.reset();
  const mlDMA found = search(text);
  if (found || !foreign || is_screen("VB") || is_screen("RECEIVER")) return found;
  // The flags are compared as a whole, so a mark with a further flag set, such as a dormant
  // serial, gets the general wording.
  const std::string kind = foreign == is::serial     ? "Serial number"
                           : foreign == is::lot      ? "Lot number"
                           : foreign == is::location ? "Location number"
                                                     : "Serial/Lot/Location number";
  show_alert(alert::refusal, (kind + " inventory doesn't match line inventory.").c_str());
  return 0;
}

// The number of what is found takes the place of the text; without a record that is empty.
mlDMA text_search::find(std::string& text) {
  mlDMA at = 0;
  if (!has_wildcard(text) || asked.flags & look_up::direct) {
    at = find_direct(text);
  } else if (escapes(task)) {
    text.clear();
    return 0;
  } else {
    at = offer(text);
  }
  // Comes after the search and the list alike, so a list closed without a choice may also lead to
  // the question.
  if (!at && may_ask_to_add(task) &&
      wants_to_add(asked.flags,
                   asked.of_marks ? "?Aux item not found - add it now" : "?Item not found - add it now")) {
    at = add_record(task, asked.of_marks ? "INVENTORYAUX" : "INVENTORY");
    if (at) set_status(lookup_bit::one_record);
  }
  text = number_of(table(), at);
  return text.empty() ? 0 : at;
}

// The whole text --------------------------------------------------------------------------------------------

struct item_search {
  PWS* task;
  std::uint32_t flags;
  mlDMA item = 0;
  // In the order typed, without duplicates. sorted_marks gives the same marks by kind.
  std::vector<mlDMA> found_marks;
  // Stops the stock question in getinv and is passed on to end_look_up as a failure. The item and
  // marks found so far are kept.
  bool failed = false;

  void find_parts(mlDMA callers_item);
  marks sorted_marks() const;
  void write_text(const std::vector<mlDMA>& in_order) const;

 private:
  void find_mark(std::string text, mlDMA callers_item);
  void check_mark(mlDMA mark);
  void refuse(std::uint32_t how, const std::string& why) {
    show_alert(how, why.c_str());
    failed = true;
  }
};

bool may_use_marks(PWS* task) {
  constexpr int serial_numbers = 11;
  const flag_scope quiet(task, flag::quiet);
  return user_has_module(area::serials) && user_has_right(area::inventory, serial_numbers, may::open);
}

// Without an item, the first mark supplies its own, and the marks after it are checked against
// that one.
void item_search::check_mark(mlDMA mark) {
  const record_ptr r = read(T_AUX, mark);
  const mlDMA own_item = occ_value(r.get(), inventoryaux::value::items, 1);
  if (!item) item = own_item;
  if (!item) {
    if (!(flags & (item_look_up::mark_alone | look_up::no_rules)))
      refuse(alert::plain, "Auxiliary record may not be used alone");
  } else if (!belongs_to(r.get(), item)) {
    // Where a mark may stand alone, a mismatch brings a warning at most and doesn't fail the
    // look-up. Otherwise it is refused, even with the rules off.
    if (!(flags & item_look_up::mark_alone))
      refuse(alert::refusal,
             "Wrong serial record. This serial number\nbelongs to item " + number_of(T_ITEM, own_item));
    else if (own_item && !(flags & look_up::no_rules))
      show_alert(alert::plain, "Auxiliary record may not be used with this item");
  }
}

void item_search::find_mark(std::string text, mlDMA callers_item) {
  // An item typed in this text comes first; the caller's is used if there is none and the task's
  // flag allows it.
  const mlDMA of_item = item || !task->has(flag::callers_item) ? item : callers_item;
  const mlDMA mark = text_search{task, {flags, true, of_item}}.find(text);
  if (!mark) failed |= !takes_any_text(flags);
  // The same mark typed twice, as in "ROSE.12.12", is used once.
  if (!mark || std::ranges::count(found_marks, mark)) return;
  found_marks.push_back(mark);
  check_mark(mark);
}

// "ROSE.12.A" gives the item ROSE and the marks 12 and A, while ".12" gives a mark without an
// item. The item has to be resolved first, because the marks are searched and checked against it.
void item_search::find_parts(mlDMA callers_item) {
  constexpr std::size_t most_marks = 3;
  std::vector<std::string> texts = split(in_capitals(trimmed(task->edit_text)), '.');
  std::string item_text = cut(texts[0], 80);
  texts.erase(texts.begin());
  // Typed marks are dropped without a message when the user may not use them.
  if (!texts.empty() && !may_use_marks(task)) texts.clear();
  // Empty parts are removed, so "ROSE..12" reads like "ROSE.12": the kind of a mark comes from its
  // record, not from its place.
  std::erase(texts, "");
  if (flags & item_look_up::mark_only) {
    // In a field for marks a text without a point is the mark itself. If there is a point, the
    // part before it is ignored.
    if (texts.empty() && !item_text.empty()) texts.push_back(item_text);
    item_text.clear();
  }
  if (!item_text.empty()) {
    text_search search{task, {flags}};
    item = search.find(item_text);
    if (!item) failed |= !takes_any_text(flags);
    if (search.mark_row) found_marks = {search.mark_row};
    // A mark chosen in the list together with the item overrides those typed, and after a failure
    // there is no item to check them against.
    if (search.mark_row || failed) texts.clear();
  }
  texts.resize(std::min(texts.size(), most_marks));
  for (const std::string& text : texts) find_mark(cut(text, 29), callers_item);
  // The demand for a mark is made last, when both the typed marks and one from the list have had
  // their chance.
  if (found_marks.empty() && !(flags & look_up::no_rules) &&
      fixed_int(read(T_ITEM, item).get(), inventory::fixed::flags) & inventory::flags::mark_required)
    refuse(alert::refusal,
           "Auxiliary record required.\nType its serial or lot number behind a point, such as " +
               with_backslashes(number_of(T_ITEM, item)) + ".1001");
}

marks item_search::sorted_marks() const {
  marks sorted;
  // The record's kind decides the place. Of two marks of one kind, the later takes the place of
  // the earlier.
  for (const mlDMA mark : found_marks) sorted.place_for(read(T_AUX, mark).get()) = mark;
  return sorted;
}

void item_search::write_text(const std::vector<mlDMA>& in_order) const {
  if (flags & look_up::keep_field) return;
  std::string text = number_of(T_ITEM, item);
  for (const mlDMA mark : in_order)
    if (mark) text += '.' + number_of(T_AUX, mark);
  put_into_field(task, text);
  // An empty result goes into the field but leaves the typed text standing in the edit line.
  if (!text.empty()) set_edit_text(task, text);
}

// "SEED/*" lists dormant items too, "SEED/B*" boxes and "SEED/C*" cases. True: dormant ones are wanted.
bool take_star_options(PWS* task, std::uint32_t flags) {
  const bool of_marks = flags & item_look_up::mark_alone || task->has(flag::serials_only) ||
                        task->has(flag::lots_only) || task->has(flag::locations_only);
  take_star(task, of_marks ? "." : "");
  // Lowered first, so that an earlier look-up's option doesn't carry over.
  task->lower(flag::box_items);
  const std::string text = in_capitals(task->edit_text);
  const bool boxes = text.ends_with("/B*"), cases = text.ends_with("/C*"), dormant = text.ends_with("/*");
  if (boxes) task->raise(flag::box_items);
  if (cases) task->raise(flag::case_items);
  if (boxes || cases || dormant) set_edit_text(task, text.substr(0, text.rfind('/')) + '*');
  return dormant;
}

bool leaves_item_field(const PWS* task) {
  // Besides the usual keys, those six codes on from Shift+F1 and Alt+F1 leave the field, unless
  // the task searches on keys.
  return leaves_by_key(task) ||
         (task->reqevent == field_event::special_key && !task->has(flag::search_on_keys) &&
          (task->last_key == key::shift_f1 + 6 || task->last_key == key::alt_f1 + 6));
}

void show_box(const PWS* task, std::uint32_t flags, mlDMA item, const marks& of) {
  if (flags & look_up::no_box || task->has(flag::driven) || is_closing(task) || (!item && !of.any())) return;
  const std::string text = with_backslashes(item_box_text(item, of, flags & item_look_up::price_breaks));
  // The remaining flags are passed on as message flags, and these two mean something to the
  // look-up alone. The text is built before, from the flags as given.
  flags &= ~(item_look_up::no_unlisted_1 | item_look_up::no_unlisted_2);
  show_message(flags | message::about_record, text.c_str(), 0, 0, "", "");
}

}

// Any of the pointers may be null. After a look-up those given are all written, with 0 for what
// wasn't found; the early return leaves them untouched.
mlDMA getinv(std::uint32_t flags, mlDMA* item, mlDMA* serial, mlDMA* lot, mlDMA* location, amount* quantity) {
  PWS* task = current_pws();
  global.lookup_status() = 0;
  if (seed_mode() || leaves_item_field(task)) return 0;  // varieties and their lots have a look-up of their own
  const bool with_dormant = star_typed(task, flags) && take_star_options(task, flags);
  // Dormant items stay allowed if they already were, and the flag holds until this call returns.
  const flag_scope dormant(task, flag::dormant_ok, with_dormant || task->has(flag::dormant_ok));
  item_search s{task, flags};
  marks of;
  if (*task->edit_text) {
    // The caller's item is read here, before it is overwritten below, and serves to find marks
    // typed without an item.
    s.find_parts(item ? *item : 0);
    s.write_text(s.found_marks);
    if (!s.item && !(flags & (item_look_up::mark_alone | look_up::no_rules)))
      set_status(lookup_bit::nothing_chosen);
    of = s.sorted_marks();
    // Without a quantity from the caller this zero stands in, so the stock is looked at only if
    // marks were given.
    amount none = 0;
    amount& wanted = quantity ? *quantity : none;
    if (s.item && !s.failed && !global.sharpening && (wanted > 0 || of.any()) &&
        entry_pick_list(flags, s.item, of, wanted))
      s.write_text({of.serial, of.lot, of.location});
  } else if (!(flags & look_up::empty_ok)) {
    set_status(lookup_bit::nothing_chosen);
  }
  show_box(task, flags, s.item, of);
  if (item) *item = s.item;
  if (serial) *serial = of.serial;
  if (lot) *lot = of.lot;
  if (location) *location = of.location;
  // Comes last because it reports the outcome, which needs both the failure and the status
  // gathered on the way.
  end_look_up(task, !s.failed && !status_has(lookup_bit::nothing_chosen));
  return s.item;
}

// Runs a whole look-up for the sake of its box and then restores what was typed, since getinv
// writes full numbers into the field.
void showinv() {
  PWS* task = current_pws();
  if (!is_selection_to_check(task)) return close_box_of_empty_field(task);
  // Merely looking must not offer to add a record, and dormant items are to be found as well.
  const flag_scope no_question(task, flag::no_add_question), dormant(task, flag::dormant_ok);
  const std::string typed = task->edit_text;
  getinv(look_up::any_text | (*task->request_text ? 0 : item_look_up::price_breaks), nullptr, nullptr,
         nullptr, nullptr, nullptr);
  // The user closed the stock list without choosing; the field then stays as getinv left it.
  if (task->take(flag::no_stock_choice)) return;
  set_edit_text(task, typed);
  put_into_field(task, typed);
}

// Builds the text that getinv reads. A mark without a record is left out together with its point,
// so an item with just a location gives "ITEM.LOCATION".
char* dspinventory(mlDMA item, mlDMA serial, mlDMA lot, mlDMA location, char* out) {
  std::string text = number_of(T_ITEM, item);
  for (const mlDMA mark : {serial, lot, location})
    if (const record_ptr r = read(T_AUX, mark)) text += '.' + text_in(r, inventoryaux::text::number);
  return text_copy_max(out, text.c_str(), 39);
}

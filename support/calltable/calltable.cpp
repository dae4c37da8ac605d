/*
 * Turns the text that stands for a call into numbers: module, function, argument, and a mask of
 * events. resolve_call_name runs resolve, which takes off a leading "when (...)", lets the user
 * pick for a trailing asterisk, and then tries the kinds of names one after the other, each
 * filling the same call. Functions are found through find_export, screens in the directories of
 * the databases, and the menu in global.menu_record, which offers reads anew for each use.
 * works_here decides separately whether a function may run on the current screen.
 */
#include "calltable.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "event_list.h"
#include "exports.h"
#include "global_record.h"
#include "pws.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

namespace {

// The zeros count: each kind of name fills in just what it has, so a screen with a number sets
// neither module nor text, and mask stays 0 without a "when".
struct call {
  int module = 0, function = 0;
  std::uint32_t argument = 0, mask = 0;
  std::string text;
};

bool same(const std::string& a, const char* b) { return !text_compare_nocase(a.c_str(), b); }
// Ignores case. A text shorter than `with` doesn't match, and an empty `with` matches everything.
bool begins(const std::string& text, const char* with) {
  return same(text.substr(0, std::strlen(with)), with);
}

// Events --------------------------------------------------------------------------------------------

std::uint32_t event_of(const std::string& word) {
  constexpr struct {
    const char* name;
    std::uint32_t mask;
  } events[] = {{"sn", event_mask::screen_start},
                {"en", event_mask::screen_end},
                {"pe", event_mask::entry},
                {"es", event_mask::event(6)},
                {"ar", event_mask::key(event_key::any_key)},
                {"ldr", event_mask::key(event_key::click)},
                {"id", event_mask::key(event_key::idle)}};
  for (const auto& e : events)
    if (same(word, e.name)) return e.mask;
  const bool is_key = begins(word, "fn");
  if (!is_key && !begins(word, "e")) return 0;
  // The fixed words have gone by now, so a number must follow: "fn9" is key 319, "e5" is event 5.
  // Without one atoi gives 0, which the range refuses.
  const int n = std::atoi(word.c_str() + (is_key ? 2 : 1));
  if (n < 1 || n > (is_key ? 16 : 13)) return 0;
  return is_key ? event_mask::key(310 + n) : event_mask::event(n);
}

bool read_events(const std::string& words, std::uint32_t* mask) {
  // The <= lets the empty word after a trailing comma be looked at, and an empty list too; both
  // fail in event_of.
  for (std::size_t at = 0; at <= words.size();) {
    const std::size_t end = std::min(words.find(',', at), words.size());
    const std::uint32_t one = event_of(trimmed(words.substr(at, end - at)));
    if (!one) return false;
    *mask |= one;
    at = end + 1;
  }
  return true;
}

// The menu -------------------------------------------------------------------------------------------------

struct offer {
  std::string title, command, group;
};

std::vector<offer> offers() {
  std::vector<offer> all;
  const record_buffer* menu = global.menu_record;
  const auto item = [menu](int field, int n) {
    const char* text = occ_text(menu, field, n);
    return std::string(text, text_length(text));
  };
  std::string group;
  for (int n = 1; n <= occ_count(menu, screen::text::patch_text); ++n) {
    const offer o{item(screen::text::patch_text, n), item(screen::text::command, n), group};
    // An entry without a command is a heading, and its title is the group of those after it.
    if (o.command.empty())
      group = o.title;
    else
      all.push_back(o);
  }
  return all;
}

// What the user types for it: a function goes by its own name.
std::string name_of(const offer& o) { return o.command.substr(o.command.find(',') + 1); }

std::string pick_offer(const std::string& beginning) {
  std::vector<offer> all = offers();
  // An empty beginning, from a lone "*", keeps all. "ag*" finds "run aging" by the third
  // comparison.
  std::erase_if(all, [&](const offer& o) {
    return !begins(name_of(o), beginning.c_str()) && !begins(o.title, beginning.c_str()) &&
           !begins(o.command, ("run " + beginning).c_str());
  });
  std::sort(all.begin(), all.end(), [](const offer& a, const offer& b) {
    return text_compare_nocase(name_of(a).c_str(), name_of(b).c_str()) > 0;
  });
  if (all.empty()) return "";
  pick_list list{
      .flags = pick_flag::filling,
      .column_count = 3,  // sales and purchases both have orders
      .titles = {"Name", "Task", "Group"},
      .widths = {170, 230, 150},
      .formats = {pick_format::visible | pick_format::left, pick_format::visible | pick_format::left,
                  pick_format::visible | pick_format::left},
      .heading = "Task names"};
  for (std::size_t n = 0; n < all.size() && !(list.state & pick_state::stopped); ++n) {
    const std::string name = name_of(all[n]);
    list.texts[0] = name.c_str();
    list.texts[1] = all[n].title.c_str();
    list.texts[2] = all[n].group.c_str();
    // Counted from 1, so that 0 can mean that nothing was chosen.
    list.row_value = n + 1;
    picklist_show(&list);
  }
  const std::uint64_t chosen = picklist_choose(&list);
  print_end_hook();  // nothing may point to the list any more
  return chosen ? all[chosen - 1].command : "";
}

// Names ---------------------------------------------------------------------------------------------

// "module,function/argument"
bool is_function(const std::string& text, call* c) {
  const std::size_t comma = text.find(',');
  if (comma == std::string::npos) return false;
  // For "nv,browse/2" the comma is at 2 and the slash at 9: module nv, function browse, text 2,
  // argument 2. Without a slash the function reaches to the end.
  const std::size_t slash = std::min(text.find('/', comma), text.size());
  const std::string module = trimmed(text.substr(0, comma));
  const module_export* found =
      find_export(module.c_str(), trimmed(text.substr(comma + 1, slash - comma - 1)).c_str());
  if (!found) return false;
  c->module = module_number(module.c_str());
  c->function = found->number;
  c->text = slash < text.size() ? trimmed(text.substr(slash + 1)) : "";
  const bool digits = !c->text.empty() && c->text.find_first_not_of("0123456789") == std::string::npos;
  c->argument = digits ? static_cast<std::uint32_t>(text_to_int64(c->text.c_str())) : 0;
  return c->argument <= 16383;
}

bool is_offered_function(const std::string& name, call* c) {
  int found = 0;
  for (const offer& o : offers())
    if (same(name_of(o), name.c_str())) found += is_function(o.command, c);
  // When two entries of the menu have the name, such as a "file" in two modules, neither is
  // guessed.
  return found == 1;
}

// A popup works for the screen that opens it, unless the menu does.
bool stands_alone(int db, mlDMA address, const std::string& name) {
  const record_ptr definition(rcred(db, address));
  if (!(fixed_int(definition.get(), screen::fixed::header) & (screen::header::popup | screen::header::menu)))
    return true;
  const std::vector<offer> all = offers();
  return std::any_of(all.begin(), all.end(), [&](const offer& o) { return same(name, o.command.c_str()); });
}

// The directory of names holds 30 characters, the kind of what is named, a word, and its number.
bool find_screen(const std::string& name, std::uint16_t* number) {
  constexpr int name_bytes = 30, number_at = 34, a_screen = 1;
  char upper[100];
  text_upper(text_copy_max(upper, name.c_str(), sizeof upper - 1));
  for (int db = next_database(1); db; db = next_database(db + 1)) {
    mem_block* names = global.slots[db].dd_index[1];
    if (!names) continue;
    std::uint8_t found[most_key_bytes + 8] = {}, wanted[name_bytes + 2];
    put_key_text(found, names, 1, upper);
    put_key_number(found, names, 2, a_screen);
    // ixbest puts the key that it came upon into found, so the wanted 32 bytes, name and kind, are
    // kept apart to compare. After them come the word and, at 34, the number.
    std::memcpy(wanted, found, sizeof wanted);
    const mlDMA address = ixbest(db, names, found);
    if (!address || std::memcmp(found, wanted, sizeof wanted)) continue;
    std::memcpy(number, found + number_at, sizeof *number);
    // The first database with the name decides: a popup refused here ends the search, even if a
    // later one has a screen of that name.
    return stands_alone(db, address, name);
  }
  return false;
}

bool is_screen_name(const std::string& text, call* c) {
  std::uint16_t number = 0;
  if (text.empty() || !find_screen(text, &number)) return false;
  // With a number the screen is opened directly; with 0 its name goes to screen,launch as text.
  if (number) {
    c->function = open_screen_function;
    c->argument = number;
    return true;
  }
  const module_export* launch = find_export("screen", "launch");
  if (!launch) return false;
  c->module = module_number("screen");
  c->function = launch->number;
  c->text = text;
  return true;
}

bool is_report(const std::string& text, call* c) {
  if (!begins(text, "run ")) return false;
  const module_export* run = find_export("runner", "basic");
  if (!run) return false;
  c->module = module_number("runner");
  c->function = run->number;
  c->text = trimmed(text.substr(4));
  return !c->text.empty();
}

bool resolve(std::string text, call* c) {
  text = trimmed(std::move(text));
  if (begins(text, "when")) {
    const std::size_t open = text.find('('), close = text.find(')');
    // Just blanks may stand between "when" and the bracket; else the text goes on as a name, such
    // as that of a screen that begins with "when".
    if (open != std::string::npos && close != std::string::npos && open < close &&
        trimmed(text.substr(4, open - 4)).empty())
      return read_events(text.substr(open + 1, close - open - 1), &c->mask) &&
             resolve(text.substr(close + 1), c);
  }
  // A picked command goes through resolve like a typed one.
  if (text.ends_with('*')) return resolve(pick_offer(text.substr(0, text.size() - 1)), c);
  // The order settles clashes: a screen goes before a function of the same name in the menu.
  return is_function(text, c) || is_report(text, c) || is_screen_name(text, c) ||
         is_offered_function(text, c);
}

}

static bool is_global_function(int module, int function) {
  const auto is_it = [=](const std::string& command) {
    call c;
    // Arguments don't count here: a menu entry "nv,browse/2" admits nv,browse with any other as
    // well.
    return is_function(command, &c) && c.module == module && c.function == function;
  };
  const std::vector<offer> all = offers();
  return is_it("runner,basic") || is_it("screen,launch") ||
         std::any_of(all.begin(), all.end(), [&](const offer& o) { return is_it(o.command); });
}

bool works_here(int module, int function) {
  // The list holds module numbers as text; one that is in it admits all its functions, and the
  // menu isn't looked through.
  for (const char* item = current_pws()->screen_lists.modules; item && *item; item = list_next(item))
    if (num_text_to_short(item) == module) return true;
  return is_global_function(module, function);
}

std::uint16_t resolve_call_name(const char* text, std::int16_t* module, std::int16_t* function,
                                std::uint32_t* argument, std::uint32_t* mask, char* argument_text) {
  call c;
  // Works on a call of its own, so a failure halfway can't leave some of the caller's values
  // changed.
  if (!text || !resolve(text, &c)) return 0;
  *module = static_cast<std::int16_t>(c.module);
  *function = static_cast<std::int16_t>(c.function);
  *argument = c.argument;
  *mask = c.mask;
  text_copy_max(argument_text, c.text.c_str(), 99);
  return 1;
}

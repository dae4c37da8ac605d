// The screens FIELDS and OWNMENU: what a company wants otherwise in the screens that it got, and the entries
// that it adds to the main menu.
#include <map>
#include <sstream>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "calltable/calltable.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "keyin/field.h"
#include "masters/masters.h"
#include "record/directory.h"
#include "rightskit/rightskit.h"
#include "screen/modifications.h"
#include "scriptcomp/scriptcomp.h"
#include "setup.h"
#include "tables/dd.h"

using columns = ::screen::text;

namespace {

// What the menu offers -------------------------------------------------------------------------------------

struct offer {
  std::string command, title;
};

// "Sales: Orders", since purchases have orders, too.
std::vector<offer> menu_offers() {
  // The menu is read line by line from occurrence 1. A line without a command is a heading and
  // becomes the group for the lines below it, until the next heading. So a heading "Sales"
  // followed by the entry "Orders" yields "Sales: Orders", while an entry above the first heading
  // keeps its bare title.
  std::vector<offer> all;
  record_buffer* const menu = get_global_record()->menu_record;
  std::string group;
  for (int n = 1, count = occ_count(menu, columns::patch_text); n <= count; ++n) {
    const std::string title = text_in(menu, columns::patch_text, n),
                      command = text_in(menu, columns::command, n);
    if (command.empty())
      group = title;
    else
      all.push_back({command, group.empty() ? title : group + ": " + title});
  }
  return all;
}

// Puts the heading into the drop list first, then one entry for each offer. A command "run X" with
// the title "Reports: Y" becomes "run X; - {Reports: Y}"; with an empty title the command stands
// alone.
void list_offers(field in, const char* heading, const std::vector<offer>& offers) {
  droplist_add(drop_list::first_title, heading, in);
  for (const offer& o : offers)
    droplist_add(drop_list::entry, (o.command + (o.title.empty() ? "" : "; - {" + o.title + "}")).c_str(),
                 in);
}

// Fields of a screen ---------------------------------------------------------------------------------------

// A cell shows how things are now. What differs from the screen as it was delivered is kept as a change.
struct prompt_property {
  const char* label;  // of the column
  int field;          // in the record of changes
  int column = 0;     // in the definition; 0: the flags that the field stands for
};
// This one table drives both the display in show_fields_of and the comparison in changes_of, so a
// new row here is shown and filed without further code. Each label has to be a column of the form
// FIELDS. LIST must stay above OPENS, because changes_of carries a difference in the first over to
// the second.
constexpr prompt_property properties[] = {
    {"HIDDEN", 8},
    {"ONLY", 6},
    {"LOCKED", 5},
    {"REQUIRED", 13},
    {"PASSED", 4},
    {"CAPITALS", 28},
    {"BOSS", 17},
    {"GUARDED", 7},
    {"LIST", 10},
    {"OPENS", 11},
    {"EXPLAINS", 9},
    {"CAPTION", prompt_change::caption, columns::patch_text},
    {"VALUE", prompt_change::default_text, columns::default_text},
    {"NEXT", prompt_change::next, columns::next_prompt},
    {"HELP", 14, columns::help},
    {"PAGE", prompt_change::page, columns::page},
    {"LX", 20, columns::patch_x},
    {"LY", 19, columns::patch_y},
    {"LW", 24, columns::patch_width},
    {"LD", 25, columns::patch_depth},
    {"DX", 22, columns::mask_x},
    {"DY", 21, columns::mask_y},
    {"DW", 26, columns::mask_width},
    {"DD", 27, columns::mask_depth},
};

// Gives the flag bits that a tick cell stands for, or 0 for a field that isn't among the switches.
// Every row of properties without a column needs its entry there: value_of would find 0 bits set
// in any prompt and show an X on every line.
std::uint64_t flags_behind(int field) {
  for (const prompt_change::flags_changed& s : prompt_change::switches)
    if (s.field == field) return s.flags;
  return 0;
}

// A field of the screen, as its definition has it, to read and write the figures and days that it holds.
struct defined_field {
  // The definition holds both flag words as one 64-bit number: the lower half goes to field_flags,
  // the upper half to field_flags2. The picture is read last, when the text and the flags that
  // describe the field are in place.
  defined_field(const record_buffer* definition, int prompt)
      : picture(text_in(definition, columns::picture, prompt)),
        e{current_pws(), in, *current_pws()->keyin_block, {}} {
    const auto flags = static_cast<std::uint64_t>(number_in(definition, columns::flags, prompt));
    in.picture = picture.c_str();
    in.field_flags = static_cast<std::uint32_t>(flags);
    in.field_flags2 = static_cast<std::uint32_t>(flags >> 32);
    read_picture(in, &e.picture);
  }
  // in.picture points into this object's own string. A copy would go on pointing at the text of
  // the object it was made from, and dangle once that is gone.
  defined_field(const defined_field&) = delete;

  // Only numbers with decimals are rewritten; text, whole numbers and an empty value come back as
  // they are held. The copy takes up half of the buffer at most, which leaves room for what the
  // scaling adds.
  std::string written(const std::string& held) const {  // 500 as 5.00
    const int decimals = is_number(in, e.picture) ? decimals_of(in, e.picture) : 0;
    char text[100];
    text_copy_max(text, held.c_str(), sizeof text / 2);
    return decimals && !held.empty() ? num_text_scale_down(text, decimals, sizeof text - 1) : held;
  }
  // False: it can't hold that. A day may be a word, too, such as TODAY+7.
  bool take(std::string* text) const {
    // An empty text always fits. For a date field the first character counts, or the second one
    // behind a "[": if it is a letter and the word is a known keyword, the text stays the word it
    // is, so that TODAY+7 is filed as such and not as a fixed day. Any other date or number is
    // replaced in *text by the form in which it is held.
    const std::string typed = *text;
    if (typed.empty()) return true;
    if (in.field_flags & field_flag::date)
      return (std::isalpha(typed[typed[0] == '[']) && date_keyword_to_day(typed.c_str())) ||
             read_written_date(typed, e.picture.capacity, text);
    return !is_number(in, e.picture) || read_written_number(e, typed, text);
  }

 private:
  const std::string picture;
  inp_vals in;
  editing e;
};

// Turns one property of a prompt into what its cell shows. It is used for the delivered and for
// the changed definition alike, so that changes_of can compare the two as plain text.
std::string value_of(record_buffer* definition, int prompt, const prompt_property& p) {
  if (!p.column) {
    const std::uint64_t flags = flags_behind(p.field);
    const auto set = static_cast<std::uint64_t>(number_in(definition, columns::flags, prompt));
    // All the bits have to be set for an X; a prompt that has only some of them shows as not
    // ticked.
    return (set & flags) == flags ? "X" : "";
  }
  std::string value = text_in(definition, p.column, prompt);
  // The definition holds the next prompt as a number, and the cell shows that prompt's label. 0 or
  // no number shows as empty.
  if (p.column == columns::next_prompt)
    return text_to_int64(value.c_str()) ? text_in(definition, columns::label, std::atoi(value.c_str())) : "";
  if (p.column == columns::default_text) value = defined_field(definition, prompt).written(value);
  std::replace(value.begin(), value.end(), '\xFE', '|');  // the lines of a help text
  // A single blank is how changes_of files a caption that was taken away, so it has to read as
  // empty here.
  return value == " " ? "" : value;
}

// Looks from the last prompt to the first without regard to case, and gives the prompt's number,
// or 0 if the label is empty or unknown. If two prompts had the same label, the later one would be
// found.
int prompt_called(const record_buffer* definition, const std::string& label) {
  int n = label.empty() ? 0 : occ_count(definition, columns::label);
  while (n && text_compare_nocase(text_in(definition, columns::label, n).c_str(), label.c_str())) --n;
  return n;
}

// Whoever hid the fields of these could not bring them back.
bool may_change(const std::string& name, const record_buffer* definition) {
  return name != "LOGIN" && name != "FIELDS" &&
         !(fixed_int(definition, ::screen::fixed::header) & ::screen::header::menu);
}

// The first database that has the screen decides. If that one may not be changed, the answer is
// null, and the other databases aren't asked. Callers have to treat null as "no such screen to
// change".
record_ptr delivered_screen(const std::string& name) {
  for (int db = 1; (db = next_database(db)); ++db)
    if (record_ptr found = find_in_directory(db, name.c_str(), dd::type::screen))
      return may_change(name, found.get()) ? std::move(found) : nullptr;
  return nullptr;
}

std::vector<offer> screens_to_change() {
  const std::vector<offer> in_menu = menu_offers();
  // The map is keyed by the screen's name, so a screen that several databases hold is listed once,
  // and the list comes out in order of the names.
  std::map<std::string, std::string> titles;
  for (int db = 1; (db = next_database(db)); ++db) {
    const index_handle numbers = get_global_record()->slots[db].dd_index[dd::index::number];
    if (!numbers) continue;
    index_cursor screens(db, numbers);
    for (mlDMA at = screens.is(dd::type::screen).first(); at; at = screens.next()) {
      const record_ptr definition(rcred(db, at));
      const std::string name = text_in(definition.get(), columns::name);
      if (!may_change(name, definition.get())) continue;
      const auto offered = std::ranges::find(in_menu, name, &offer::command);
      // A screen that the menu doesn't offer is listed all the same, without a title; list_offers
      // then shows its name alone.
      titles[name] = offered == in_menu.end() ? "" : offered->title;
    }
  }
  std::vector<offer> all;
  for (const auto& [name, title] : titles) all.push_back({name, title});
  return all;
}

// Those that a user knows: what has a caption, or takes his text.
std::vector<int> prompts_to_show(const record_buffer* definition) {
  std::vector<int> prompts;
  for (int n = 1, count = occ_count(definition, columns::label); n <= count; ++n) {
    const auto flags = static_cast<std::uint64_t>(number_in(definition, columns::flags, n));
    // The scroll_bar flag belongs to the second flag word, which is the upper 32 bits here. It
    // counts only together with the special flag of the first word.
    const bool is_bar = flags & prompt_flag::special && flags >> 32 & prompt_flag2::scroll_bar;
    const bool is_known = !trimmed(text_in(definition, columns::patch_text, n)).empty() ||
                          !(flags & (prompt_flag::hidden | prompt_flag::display_only));
    if (!text_in(definition, columns::label, n).empty() && is_known && !is_bar) prompts.push_back(n);
  }
  return prompts;
}

// Works on a copy, so the delivered definition stays as it is for comparison. Without changes the
// copy equals the original, and callers need no case of their own for a screen that was never
// changed.
record_ptr with_changes(const record_buffer* delivered, record_buffer* changes) {
  record_ptr now(rctmp());
  rccpy(const_cast<record_buffer*>(delivered), now.get());
  if (changes) change_prompts(now.get(), changes);
  return now;
}

// Fills the form from two definitions: the delivered one tells which lines there are, the changed
// one what the cells say. When there is no such screen, only the message in told is put and the
// rest is left out.
void show_fields_of(const std::string& name, const std::string& told = "") {
  const record_ptr delivered = delivered_screen(name);
  show_form([&] {
    at("@").put(told);
    if (!delivered) return;
    at("SCREEN").put(name);
    const record_ptr changes = find_in_directory(current_database(), name.c_str(), dd::type::modification);
    const record_ptr now = with_changes(delivered.get(), changes.get());
    at("BEGIN").put(text_in(now.get(), columns::label,
                            static_cast<int>(fixed_int(now.get(), ::screen::fixed::first_prompt))));
    int line = 0;
    // The lines come from the delivered screen and not from the changed one. Otherwise a field
    // that the company has hidden could drop out of the list, and nobody could untick it again.
    for (const int prompt : prompts_to_show(delivered.get())) {
      at("FIELD").put(text_in(delivered.get(), columns::label, prompt), ++line);
      for (const prompt_property& p : properties) at(p.label).put(value_of(now.get(), prompt, p), line);
    }
  });
  put_topline(at("FIELD"), 1);
  list_offers(at("SCREEN"), "Screens", screens_to_change());
}

// Accepts up to four digits or nothing: 9999 passes, 10000 is too large, and -5 is refused for its
// sign. The length is looked at first, so a long word gets the message about size.
bool is_number_or_empty(field f, int line) {
  constexpr std::size_t most_digits = 4;
  const std::string text = trimmed_text(f, line);
  if (text.size() > most_digits) return refuse("No screen is as large as that.", f, line);
  return text.find_first_not_of("0123456789") == text.npos || refuse("This is a number of pixels.", f, line);
}

// "1,3" gives 1 and 3, and an empty text gives no page at all. A part that isn't a number becomes
// 0, which fields_are_sound then refuses as being below 1.
std::vector<int> pages_in(const std::string& text) {
  std::vector<int> pages;
  std::istringstream parts(text);
  for (std::string page; std::getline(parts, page, ',');) pages.push_back(std::atoi(page.c_str()));
  return pages;
}

// The highest page that any prompt of the screen stands on, or 0 if none names a page. It is the
// upper limit for what may be typed under PAGE.
int last_page(const record_buffer* definition) {
  int last = 0;
  for (int n = occ_count(definition, columns::page); n > 0; --n)
    for (const int page : pages_in(text_in(definition, columns::page, n))) last = std::max(last, page);
  return last;
}

// Documents keep the record that a field names, which only typing looks up: a center that stood there by
// itself would show, and not be posted. Cards go by the text.
bool keeps_record(const record_buffer* definition, int prompt) {
  return !master_kind_named(text_in(definition, columns::name).c_str()) &&
         text_in(definition, columns::editor_text, prompt).find('*') != std::string::npos;
}

// Its first line would have it alone: an empty one, behind which the clerk begins.
bool is_in_lines_of_document(const record_buffer* definition, int prompt) {
  return !master_kind_named(text_in(definition, columns::name).c_str()) &&
         number_in(definition, columns::group_head, prompt);
}

// Checks VALUE together with LIST, since the same cell holds either a usual text or the choices of
// a list. A text with ";" or "|" counts as choices. Lines where neither cell was touched pass
// unseen.
bool usual_text_fits(const record_buffer* delivered, int line) {
  const field cell = at("VALUE"), list = at("LIST");
  std::string text = cell.text(line);
  if (text.empty() || !(is_changed(cell, line) || is_changed(list, line))) return true;
  const bool are_choices = text.find_first_of(";|") != text.npos;
  if (!list.empty(line) && !are_choices)
    return refuse("A field that has a list can't have a usual text.", cell, line);
  // Choices that nobody edited may stay, even if the tick under LIST has changed; changes_of deals
  // with them when the list is taken away.
  if (are_choices && !is_changed(cell, line)) return true;
  const int prompt = prompt_called(delivered, at("FIELD").text(line));
  if (keeps_record(delivered, prompt))
    return refuse("What this field names has to be typed or picked.", cell, line);
  if (!are_choices && is_in_lines_of_document(delivered, prompt))
    return refuse("The lines of a document have no usual text.", cell, line);
  // take rewrites only the local copy here, to see whether the text fits. The message therefore
  // quotes the cell as it was typed, and changes_of has to convert the text again for filing.
  return defined_field(delivered, prompt).take(&text) ||
         refuse("This field can't hold " + cell.text(line) + ".", cell, line);
}

// Looks through the whole form before anything is written and stops at the first fault, with the
// message at its cell. Empty cells under BEGIN, NEXT, PAGE and the places are allowed.
bool fields_are_sound(const record_buffer* delivered) {
  const auto names_prompt = [&](field f, int line) {
    return f.empty(line) || prompt_called(delivered, trimmed_text(f, line)) ||
           refuse("This screen has no field " + trimmed_text(f, line) + ".", f, line);
  };
  if (!names_prompt(at("BEGIN"), 1)) return false;
  const int pages = last_page(delivered);
  for (int line = 1, count = at("FIELD").lines(); line <= count; ++line) {
    if (!names_prompt(at("NEXT"), line) || !usual_text_fits(delivered, line)) return false;
    for (const int page : pages_in(trimmed_text(at("PAGE"), line)))
      if (page < 1 || page > pages) return refuse("This screen has no such page.", at("PAGE"), line);
    for (const char* place : {"LX", "LY", "LW", "LD", "DX", "DY", "DW", "DD"})
      if (!is_number_or_empty(at(place), line)) return false;
  }
  return true;
}

// One line of the record: how the prompt of a line shall be, where that isn't how it was delivered.
std::map<int, std::string> changes_of(record_buffer* delivered, record_buffer* now, int prompt, int line) {
  std::map<int, std::string> changes;
  bool list_differs = false;
  for (const prompt_property& p : properties) {
    const field cell = at(p.label);
    const std::string was = value_of(delivered, prompt, p);
    // Somebody else may have changed the other cells meanwhile.
    const std::string is = is_changed(cell, line) ? cell.text(line) : value_of(now, prompt, p);
    const bool of_list = !std::strcmp(p.label, "LIST") || !std::strcmp(p.label, "OPENS");
    list_differs |= of_list && is != was;
    // A flag is filed as Y or N, never left empty, because taking away a delivered flag is a
    // change, too. When LIST differs, OPENS is filed along with it even if it is the same as
    // before: unticking LIST on a field that opens gives N for field 10 and Y for field 11.
    if (!p.column && (is != was || (of_list && list_differs))) changes[p.field] = is.empty() ? "N" : "Y";
    if (!p.column || is == was) continue;
    std::string text = is;
    if (p.column == columns::default_text) {
      const bool were_choices =
          is_changed(at("LIST"), line) && at("LIST").empty(line) && !is_changed(cell, line);
      if (were_choices) continue;  // they are no usual text
      // Brings the text into the form in which the field holds it, the reverse of what value_of
      // shows. The result isn't looked at, since usual_text_fits has already checked the cells
      // that were edited.
      defined_field(delivered, prompt).take(&text);
    }
    if (p.column == columns::help || p.column == columns::default_text)
      std::replace(text.begin(), text.end(), '|', '\xFE');
    changes[p.field] = text.empty() && p.column == columns::patch_text ? " " : text;  // no caption at all
  }
  return changes;
}

bool write_changes(const std::string& name, record_buffer* delivered) {
  record_ptr r = entry_to_write(current_database(), name.c_str(), dd::type::modification);
  if (!r) return false;
  // The merged screen and the entry's own name have to be taken from the record before rcclr
  // empties it. changes_of needs the former for the cells that this user left alone.
  const record_ptr now = with_changes(delivered, r.get());
  const std::string own_name = text_in(r.get(), dd::text::name), begin = trimmed_text(at("BEGIN"));
  rcclr(r.get());
  put_fixed_int(r.get(), dd::fixed::type, dd::type::modification);
  occ_put_text(r.get(), dd::text::name, 1, own_name.c_str());

  int line = 1;  // the first one only tells where the screen begins
  const int first = prompt_called(delivered, begin);
  // The start is filed only if it is a known prompt other than the delivered first one. An empty
  // BEGIN, or the usual one, leaves nothing behind.
  if (first && first != static_cast<int>(fixed_int(delivered, ::screen::fixed::first_prompt)))
    occ_put_text2(r.get(), prompt_change::next, 1, begin.c_str());
  for (int row = 1, count = at("FIELD").lines(); row <= count; ++row) {
    const std::string label = at("FIELD").text(row);
    const int prompt = prompt_called(delivered, label);
    const std::map<int, std::string> changes = changes_of(delivered, now.get(), prompt, row);
    if (!prompt || changes.empty()) continue;
    occ_put_text2(r.get(), prompt_change::label, ++line, label.c_str());
    for (const auto& [field, text] : changes) occ_put_text2(r.get(), field, line, text.c_str());
  }
  if (line > 1 || occ_count(r.get(), prompt_change::next)) return rcwrtd(current_database(), r) != 0;
  // Nothing differs from the delivered screen, so no record shall remain. An address of 0 means
  // that the entry was never stored and there is nothing to delete, which counts as success.
  return !head_of(r.get())->address || rcdel(current_database(), r);
}

bool gives_fields_to_supervisor() {
  // Only ticks that were set in this session count; fields that already had one don't bring up the
  // warning again.
  for (int row = at("FIELD").lines(); row > 0; --row)
    if (is_changed(at("BOSS"), row) && is_ticked(at("BOSS"), row)) return true;
  return false;
}

bool file_fields() {
  // The name comes from the form as it was shown, which is the screen that the lines below belong
  // to.
  const std::string name = as_shown(at("SCREEN")).text();
  const record_ptr delivered = delivered_screen(name);
  if (!delivered) return refuse("Please choose a screen first.", at("SCREEN"));
  if (!fields_are_sound(delivered.get()) ||
      !all_or_nothing(0, [&] { return write_changes(name, delivered.get()); }))
    return false;
  // This has to be asked before show_fields_of fills the form anew, since the edited cells are
  // gone after that.
  const bool needs_password = gives_fields_to_supervisor();
  show_fields_of("", name + " is filed. It opens like this from now on.");
  screen_page(1);
  at("SCREEN").go();
  if (needs_password) warn_of_missing_password();
  return false;  // the screen stays for the next one
}

// Entries of the menu --------------------------------------------------------------------------------------

constexpr char own_menu[] = "CUSTOM MENU";
constexpr int first_entry = 2;  // as in every menu
const auto entry_columns = {"TITLE", "COMMAND"};

void show_entries_in(record_buffer* shown) {
  const record_ptr menu = find_in_directory(current_database(), own_menu, dd::type::screen);
  for (int n = first_entry, count = menu ? occ_count(menu.get(), columns::patch_text) : 0; n <= count; ++n) {
    at("TITLE").in(shown).put(text_in(menu.get(), columns::patch_text, n), n - first_entry + 1);
    at("COMMAND").in(shown).put(text_in(menu.get(), columns::command, n), n - first_entry + 1);
  }
}

void show_entries() {
  show_entries_in(nullptr);
  // Reports aren't among the menu's lines, so they are added with the command "run" and their
  // name, which is what the clerk would have to put under COMMAND.
  std::vector<offer> offers = menu_offers();
  for (const offered_program& r : offered_programs(current_database()))
    offers.push_back({"run " + r.name, "Reports: " + r.caption});
  list_offers(at("COMMAND"), "What the menu offers", offers);
}

// Only the answer whether the command resolves is of use; the module, function and arguments are
// thrown away. A command that ends in "*" is turned down before it is looked up.
bool opens_something(const std::string& command) {
  std::int16_t module = 0, function = 0;
  std::uint32_t argument = 0, mask = 0;
  char text[100];
  return !command.ends_with('*') &&
         resolve_call_name(command.c_str(), &module, &function, &argument, &mask, text);
}

bool write_entries(const std::vector<offer>& entries) {
  record_ptr r = entry_to_write(current_database(), own_menu, dd::type::screen);
  if (!r) return false;
  // The record is written from scratch each time, so entries that were taken off the form don't
  // linger. The header marks it as a menu, which also keeps may_change from offering it under
  // FIELDS.
  rcclr(r.get());
  put_fixed_int(r.get(), dd::fixed::type, dd::type::screen);
  put_fixed_int(r.get(), ::screen::fixed::header, ::screen::header::menu);
  occ_put_text(r.get(), columns::name, 1, own_menu);
  int n = first_entry;
  for (const offer& e : entries) {
    occ_put_text2(r.get(), columns::patch_text, n, e.title.c_str());
    occ_put_text2(r.get(), columns::command, n, e.command.c_str());
    // n moves on only in this last call, so that title, command and page of an entry share one
    // occurrence.
    occ_put_text2(r.get(), columns::page, n++, "1");
  }
  if (!entries.empty()) return rcwrtd(current_database(), r) != 0;
  return !head_of(r.get())->address || rcdel(current_database(), r);
}

// Collects and checks all the lines before the first is written. Blank lines are skipped, which
// closes the gaps. A title without a command is a heading, as in menu_offers, and the first entry
// has to be one.
bool file_entries() {
  std::vector<offer> entries;
  for (int line = 1, count = lines_of(entry_columns); line <= count; ++line) {
    const offer e{trimmed_text(at("COMMAND"), line), trimmed_text(at("TITLE"), line)};
    if (e.title.empty() && e.command.empty()) continue;
    if (e.title.empty()) return refuse("An entry needs a title.", at("TITLE"), line);
    if (!e.command.empty() && !opens_something(e.command))
      return refuse("There is no screen, report or function " + e.command + ".", at("COMMAND"), line);
    if (entries.empty() && !e.command.empty())
      return refuse("The first line names the group: a title alone.", at("TITLE"), line);
    entries.push_back(e);
  }
  if (!file_whole(entry_columns, show_entries_in, [&] { return write_entries(entries); })) return false;
  show_alert(alert::plain, "The menu shows this from the next sign-on.");
  return true;
}

}

const form fields_form{"FIELDS", is_administrator, [] { show_fields_of(""); }, file_fields};
const form own_menu_form{"OWNMENU", is_administrator, show_entries, file_entries};

// Escape, or the same name in other capitals, changes nothing. The name is checked before
// may_abandon, so that nobody is asked to give up his changes for a screen that doesn't exist.
// Whenever the switch fails, the old name goes back into the cell, to agree with the lines below.
int take_screen() {
  const std::string typed = trimmed_text(at("SCREEN")), shown = as_shown(at("SCREEN")).text();
  if (current_pws()->reqevent == field_event::esc || !text_compare_nocase(typed.c_str(), shown.c_str()))
    return 0;
  if (!typed.empty() && !delivered_screen(typed)) {
    refuse("There is no screen " + typed + " to change.", at("SCREEN"));
    at("SCREEN").put(shown);
  } else if (may_abandon()) {
    show_fields_of(typed);
  } else {
    at("SCREEN").put(shown);
    at("SCREEN").go();
  }
  return 0;
}

int restore_screen() {
  const std::string name = as_shown(at("SCREEN")).text();
  const record_ptr changes = find_in_directory(current_database(), name.c_str(), dd::type::modification);
  if (!changes) {
    show_notice("This screen is as it was delivered.", 0, 0, 1);
    return 0;
  }
  if (ask_yes_no(message::caution | message::loses_work,
                 with_backslashes("Undo all changes of " + name).c_str()) != 1)
    return 0;
  // The record to delete is read by its address only after the user has agreed; the one found
  // above just served to tell whether there are changes. If it can't be had, the form stays as it
  // is.
  record_ptr r(rcredlf(current_database(), head_of(changes.get())->address, dd::table));
  if (r && rcdel(current_database(), r)) show_fields_of("", name + " is as it was delivered.");
  at("SCREEN").go();
  return 0;
}

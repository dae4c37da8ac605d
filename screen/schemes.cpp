// Colour schemes: 26 colours that a user chooses, and the shades that the boxes of all screens take from
// them.
#include "schemes.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "painter.h"
#include "platform/drawing.h"
#include "record/record.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

// A table ties the name of each scheme colour to the fields of the colour blocks that hold it, in
// the task or shared by all. A colour text from the scheme screen or a record is translated, put
// into these fields and followed by its lighter and darker shades; then the task's blocks are
// copied to the shared ones. Stored schemes are searched across databases, reshaped into a
// temporary record of names and colours, and taken over the same way. The wanted scheme's name
// travels in the global record, so it must be set before the search and cleared after it.
static global_record& global = *get_global_record();

namespace {

// Which shades follow from a colour. `mean` goes by the middle of the block's gradient.
enum shades : std::uint8_t { no_shades, light, dark, both, mean, lit_text, button_text };

// Member pointers let the table name a field before it is known whose block it is in; block_of
// supplies the block later.
constexpr colour colour_block::*fill = &colour_block::fill, colour_block::*lower = &colour_block::lower,
                 colour_block::*upper = &colour_block::upper, colour_block::*text = &colour_block::text,
                 colour_block::*accent = &colour_block::accent;

// Up to three fields of one block that take the same colour. Unused entries stay null and are
// skipped.
struct place {
  enum owners : std::uint8_t { nobody, task, all } owner = nobody;
  std::uint8_t block = 0;
  colour colour_block::*words[3] = {};
};

// `own` gets the colour and the derived shades, `also` just the colour. The first word of `own`
// must be set: derive_shades and load_current_colors read the colour back from there.
struct scheme_element {
  const char* name;
  place own;
  shades derived;
  place also = {};
};

// The order is part of the stored format: the element at index e is line e + 1 of a scheme and
// field first_colour + e of the stored record. Moving a row would give the schemes already stored
// wrong colours.
constexpr scheme_element elements[scheme_elements] = {
    {"Display patch top", {place::task, task_look::display, {upper}}, light},
    {"Display patch bottom",
     {place::task, task_look::display, {fill, lower}},
     dark,
     {place::task, task_look::line, {fill}}},
    {"Prompt patch top", {place::task, task_look::prompt, {upper}}, light},
    {"Prompt patch bottom",
     {place::task, task_look::prompt, {fill, lower}},
     dark,
     {place::task, task_look::current_line, {fill}}},
    {"Display mask", {place::task, task_look::line, {lower}}, both},
    {"Prompt mask", {place::task, task_look::current_line, {lower}}, both},
    {"Display patch text", {place::task, task_look::display, {text}}, lit_text},
    {"Prompt patch text", {place::task, task_look::prompt, {text}}, lit_text},
    {"Display mask text", {place::task, task_look::line, {text}}, lit_text},
    {"Prompt mask text", {place::task, task_look::current_line, {text}}, lit_text},
    {"Mouse touchline", {place::task, task_look::current_line, {upper}}, no_shades},
    {"Scrollbar button top", {place::all, look::scroll_bar, {upper}}, mean},
    {"Scrollbar button bottom", {place::all, look::scroll_bar, {lower}}, mean},
    {"Scrollbar track", {place::all, look::scroll_bar, {fill}}, no_shades},
    {"Button top", {place::all, look::button, {upper}}, mean},
    {"Button bottom", {place::all, look::button, {fill, lower}}, mean},
    {"Button text", {place::all, look::button, {text}}, button_text},
    {"Background border top",
     {place::all, look::patch_3d, {upper}},
     light,
     {place::all, look::block_16, {fill}}},
    {"Background border bottom", {place::all, look::patch_3d, {fill, lower}}, dark},
    {"Background center", {place::all, look::mask_3d, {fill, lower, upper}}, both},
    {"Background border text", {place::all, look::mask_3d, {text}}, lit_text},
    {"Background center text", {place::all, look::patch_3d, {text}}, lit_text},
    {"Veneer top", {place::all, look::label_patch, {upper}}, light},
    {"Veneer bottom", {place::all, look::label_patch, {fill, lower}}, dark},
    {"Veneer text", {place::all, look::label_patch, {text}}, lit_text},
    {"Multiline separator",
     {place::task, task_look::line, {accent}},
     no_shades,
     {place::task, task_look::current_line, {accent}}},
};

// Null for a name that is not in the table; both callers then skip that line.
const scheme_element* find_element(const char* name) {
  for (const scheme_element& e : elements)
    if (!text_compare(e.name, name)) return &e;
  return nullptr;
}

// Any owner but `task` leads to the shared blocks, `nobody` too, so callers must rule that out
// first, as put_words does.
colour_block& block_of(const place& p) {
  return p.owner == place::task ? current_pws()->colours[p.block] : global.colour_blocks[p.block];
}

void put_words(const place& p, colour c) {
  if (p.owner == place::nobody) return;
  for (const auto word : p.words)
    if (word) block_of(p).*word = c;
}

void put_light_shades(colour_block& b, colour c) {
  b.light_40 = rgb_adjust(c, 40);
  b.light_30 = rgb_adjust(c, 30);
  b.light_20 = rgb_adjust(c, 20);
}

void put_dark_shades(colour_block& b, colour c) {
  b.dark_40 = rgb_adjust(c, -40);
  b.dark_30 = rgb_adjust(c, -30);
  b.dark_20 = rgb_adjust(c, -20);
}

// Works from what the block holds now, so the new colour must be put there first. Only the block
// of `own` gets shades.
void derive_shades(const scheme_element& e) {
  colour_block& b = block_of(e.own);
  // The arithmetic below needs red, green and blue parts, so the stored value is first turned into
  // a plain colour.
  const colour c = plain_colour(b.*e.own.words[0]);
  if (e.derived == light || e.derived == both) put_light_shades(b, c);
  if (e.derived == dark || e.derived == both) put_dark_shades(b, c);
  if (e.derived == lit_text || e.derived == button_text) b.lit_text = rgb_adjust(c, 25);
  if (e.derived == mean || e.derived == button_text) {
    // Both ends are read from the block, whichever of them has just changed. With a red of 100
    // below and 200 above, the shades start from a red of 150. When top and bottom change in turn,
    // the second call gives the final shades.
    const colour low = plain_colour(b.lower), high = plain_colour(b.upper);
    const colour middle = rgb((red_of(low) + red_of(high)) / 2, (green_of(low) + green_of(high)) / 2,
                              (blue_of(low) + blue_of(high)) / 2);
    put_light_shades(b, middle);
    put_dark_shades(b, middle);
  }
}

// Fields of the screen on which a scheme is edited, a line for each element.
enum scheme_screen { names = 10, texts = 11, swatches = 13 };

void show_element(int line, const char* colour_text) {
  occ_put_text(0, texts, line, colour_text);
  // The swatch is a tag made from at most 45 characters of the colour text: "RED" gives
  // "{{c=RED,hl40,15}}". The text field above gets the text uncut.
  occ_put_text(0, swatches, line, ("{{c=" + std::string(colour_text).substr(0, 45) + ",hl40,15}}").c_str());
}

// Paints the screen in its new colours; the cursor stays where it is.
void repaint_screen() {
  PWS* task = current_pws();
  // While this is set, set_system_colors skips its scheme part and renews just the background
  // brush.
  task->scheme_busy = 1;
  set_system_colors("", 0);
  task->scheme_busy = 0;
  const flag_scope with_cursor(task, flag::keep_place);
  scrndspl(paint::label | paint::data);
}

}

// Needed after each change to a task's blocks, since put_words leaves the shared copies alone. The
// task that calls last determines what they hold.
void share_task_colours() {
  for (int n = 0; n < task_look::count; ++n)
    global.colour_blocks[shared_looks[n]] = current_pws()->colours[n];
}

void load_screen_features(record_buffer* record, int field) {
  trace_scope trace(366);
  // Lines count from 1, the table from 0.
  for (int n = 0; n < scheme_elements; ++n)
    occ_put_text(record_handle(record), field, n + 1, elements[n].name);
}

void put_element(const char* name, colour c) {
  const scheme_element* e = find_element(name);
  if (!e) return;
  put_words(e->own, c);
  put_words(e->also, c);
  // Must follow put_words, because the shades are computed from the colour in the block.
  derive_shades(*e);
  // This colour also feeds the two alternatives of the line block: the colour itself and one
  // darker by 20.
  if (!std::strcmp(name, "Display mask")) {
    colour_block& lines = current_pws()->colours[task_look::line];
    lines.alternatives[0] = c;
    lines.alternatives[1] = rgb_adjust(plain_colour(c), -20);
  }
}

// Takes over one colour, or with element 0 all up to the first that is empty: from the scheme screen, or from
// a record with names in field 1 and colour texts in field 2.
void put_color(int element, record_buffer* record) {
  trace_scope trace(369);
  PWS* task = current_pws();
  const record_handle from = record ? record_handle(record) : record_handle(0);
  for (int n = element ? element : 1;; ++n) {
    char colour_text[60], name[60];
    text_copy_max(colour_text, occ_text(from, record ? 2 : texts, n), 59);
    if (!*colour_text) break;
    text_copy_max(name, occ_text(from, record ? 1 : names, n), 59);
    // With the echo on, colours that come from a record also appear on the scheme screen.
    if (task->scheme_echo) show_element(n, colour_text);
    put_element(name, trans_color(colour_text));
    if (element) break;
  }
  share_task_colours();
  // Colours from a record never repaint here; that is left to the caller. From the screen, a
  // single colour in palette mode 1 without echo is the one case that goes unpainted.
  if (!record && (global.palette_mode != 1 || task->scheme_echo || !element)) repaint_screen();
}

// The opposite way to put_color: goes by the names already on the scheme screen and fills in the
// colours in use now. Lines with unknown names are left as they are.
void load_current_colors() {
  trace_scope trace(367);
  const int count = occ_count(0, names);
  for (int n = 1; n <= count; ++n) {
    char name[60];
    const scheme_element* e = find_element(text_copy_max(name, occ_text(0, names, n), 59));
    if (!e) continue;
    derive_shades(*e);
    const colour c = block_of(e->own).*e->own.words[0];
    // A colour that is equal to the palette index made from its own low byte is a reference to the
    // palette, so it is resolved before it is named.
    show_element(n, color_name(c == palette_index(c & 0xFF) ? plain_colour(c) : c).c_str());
  }
  share_task_colours();
}

// Stored schemes -------------------------------------------------------------------------------------------

namespace {

// One record holds many schemes: occurrence n of every field belongs to scheme n. With 26 elements
// the colours take fields 3 to 28.
enum scheme_record { number = 9, scheme_name = 1, version = 2, first_colour = 3 };
constexpr char current_version[] = "V2";

// Calls `look_at` for each database, the task's own first, until one answers true.
bool in_databases(const std::function<bool(const record_buffer*)>& look_at) {
  const auto visit = [&](int db) {
    // The record is released when the visit ends, so `look_at` must copy what it wants to keep.
    const record_ptr stored(rcone(db, number));
    return stored && look_at(stored.get());
  };
  // The task's own database can turn up again in the loop below, so `look_at` may see the same
  // record twice.
  if (const int own = current_pws()->task_database)
    if (const int db = next_database(own); db && visit(db)) return true;
  const int last = global.first_lookup_database;
  for (int db = next_database(2); db && db != last; db = next_database(db + 1))
    if (visit(db)) return true;
  const auto visit_from = [&](int first) {
    const int db = next_database(first);
    return db && visit(db);
  };
  // The database at which the loop stopped comes after the others, and the old library last, if
  // there is a main database.
  return (last && visit_from(last)) || (global.main_database && visit_from(old_library_slot));
}

bool is_current(const record_buffer* stored, int n) {
  return !text_compare(occ_text(stored, version, n), current_version);
}

// True ends the search through the databases. Entries of another version are passed over even if
// the name fits.
bool apply_scheme(const record_buffer* stored, const char* wanted) {
  const int count = occ_count(stored, scheme_name);
  for (int n = 1; n <= count; ++n) {
    if (text_compare(occ_text(stored, scheme_name, n), wanted) || !is_current(stored, n)) continue;
    const record_ptr chosen(rctmp());
    if (!chosen) return true;
    load_screen_features(chosen.get(), 1);
    for (int e = 0; e < scheme_elements; ++e) {
      char colour_text[60];
      text_copy_max(colour_text, occ_text(stored, first_colour + e, n), 59);
      occ_put_text(chosen.get(), 2, e + 1, colour_text);
    }
    put_color(0, chosen.get());
    return true;
  }
  return false;
}

std::vector<std::string> scheme_names(const char* pattern) {
  std::vector<std::string> found;
  in_databases([&](const record_buffer* stored) {
    const int count = occ_count(stored, scheme_name);
    for (int n = 1; n <= count; ++n) {
      char name[302];
      text_copy_max(name, occ_text(stored, scheme_name, n), 301);
      // text_match_wild answers 0 for a match, as text_compare does for equal texts.
      if (*name && is_current(stored, n) && !text_match_wild(pattern, name)) found.push_back(name);
    }
    // Never true, so that all databases are gone through.
    return false;
  });
  // std::unique drops only neighbours that are equal, so the sorting has to come first. Duplicates
  // arise when several databases store the same name.
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
  while (!found.empty() && found.front()[0] >= 0x80) found.erase(found.begin());
  return found;
}

// Shows the names and waits until the user has chosen: 0 none, else its place from 1.
std::uint64_t choose_from(pick_list& list, const std::vector<std::string>& found) {
  for (std::size_t n = 0; n < found.size(); ++n) {
    list.texts[0] = found[n].c_str();
    // Counting from 1 keeps 0 free for "none chosen".
    list.row_value = n + 1;
    picklist_show(&list);
  }
  return picklist_choose(&list);
}

}

// The name is used as a pattern, so one with wildcards counts as stored as soon as any scheme
// matches it.
bool is_stored_scheme(const char* name) { return *name && !scheme_names(name).empty(); }

bool store_shown_scheme(const char* name) {
  record_ptr stored(rconel(0, number));
  if (!stored) return false;
  const int count = occ_count(stored.get(), scheme_name);
  // Ends at the scheme of that name, which is then overwritten whatever its version, or one past
  // the last: with 3 others stored, the new one becomes number 4.
  int n = 1;
  while (n <= count && text_compare(occ_text(stored.get(), scheme_name, n), name)) ++n;
  occ_put_text2(stored.get(), scheme_name, n, name);
  occ_put_text2(stored.get(), version, n, current_version);
  for (int e = 0; e < scheme_elements; ++e)
    occ_put_text2(stored.get(), first_colour + e, n, occ_text(0, texts, e + 1));
  return rcwrtd(0, stored) != 0;
}

// The list of stored schemes behind a field, opened by '*' or by a name with wildcards in it; or the scheme
// that was asked for by its name is taken over. 1: there is nothing to list or to take over.
int getcolor() {
  trace_scope trace(370);
  PWS* task = current_pws();
  const bool star = task->input.exit_key == '*';
  // The star asks for the list, so a name left in the request must not bypass it.
  if (star) global.scheme_request = nullptr;
  if (const char* wanted = global.scheme_request; wanted && *wanted) {
    // Negated, because 0 means here that the scheme was found.
    return !in_databases([&](const record_buffer* stored) { return apply_scheme(stored, wanted); });
  }
  if (!star && !std::strpbrk(task->edit_text, "*?")) return 1;

  pick_list& list = task->pick_list;
  if (star) {
    if (!task->has(flag::changed)) *task->edit_text = 0;  // only what the user has typed narrows the list
    // Makes a pattern of the typed start: "Bl" lists everything that matches "Bl*", and an empty
    // field lists all.
    text_append_max(task->edit_text, "*", 2048);
  }
  // Builds the task's list anew in place, so that nothing from its previous use remains in the
  // members not set below.
  std::destroy_at(&list);
  std::construct_at(&list);
  list.flags = pick_flag::filling;
  list.column_count = 1;
  list.titles[0] = "Scheme";
  list.widths[0] = 160;
  list.formats[0] = pick_format::visible | pick_format::left;
  list.height = 12;
  text_copy_max(list.heading, "Color Palette", 301);

  const std::vector<std::string> found = scheme_names(task->edit_text);
  const std::uint64_t chosen = found.empty() ? 0 : choose_from(list, found);
  if (chosen && chosen <= found.size()) {
    const char* name = found[chosen - 1].c_str();
    // The choice goes both to the screen's field and to the text being edited, so that the two
    // agree.
    occ_put_text(0, task->curprompt, task->curline, name);
    text_copy_max(task->edit_text, name, 2049);
  } else if (star && *task->edit_text) {
    // Nothing was chosen: the star added above goes again, and "Bl*" is back to "Bl".
    text_remove_at(task->edit_text, -1);
  }
  list.state = 0;
  task->popup_word = 0;
  return found.empty();
}

// Takes over a stored scheme, or with an empty name only what follows from the current colours.
int set_system_colors(const char* name, int mode) {
  trace_scope trace(368);
  PWS* task = current_pws();
  int result = 0;
  if (!task->scheme_busy) {
    color_scheme();
    if (name && *name) {
      global.scheme_request = name;
      // A mode other than 0 makes put_color show the scheme's colours on the scheme screen while
      // it takes them over.
      task->scheme_echo = static_cast<std::uint16_t>(mode);
      result = getcolor();
      task->scheme_echo = 0;
      // The request merely points to the caller's text, so it must not outlast this call.
      global.scheme_request = nullptr;
    }
  }
  // Comes after the scheme has been taken over, so that the brush is picked from the colours now
  // in force; it is also done when the part above is skipped.
  global.background_brush = find_brush(plain_colour(global.colour_blocks[look::display].fill));
  return result;
}

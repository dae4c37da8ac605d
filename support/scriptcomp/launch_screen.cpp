/*
 * Builds a report's launch screen in the current task's screen record. Each wanted prompt starts
 * as a copy of a labelled sample on that screen; its texts, measures, flags and function bindings
 * are then written over the copy. The functions share nothing but the record, which each
 * `definition` fetches anew from the task. finish_launch_screen comes last, because it looks
 * through the prompts already written to find where the cursor starts and how large the frame must
 * be.
 */
#include "launch_screen.h"

#include "bookkit/bookkit.h"
#include "box_look.h"
#include "event_list.h"
#include "exports.h"
#include "key_codes.h"
#include "platform/drawing.h"
#include "prompt_entry.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "station/station.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;

namespace {
// Prompt 1 is what gaps are filled with, and prompt 32, the last standing one, becomes the frame.
// A report's own prompts therefore start at 33.
constexpr int unseen = 1, frame = standing_prompts;  // prompts

struct definition {
  record_buffer* record = current_pws()->screen_record;

  std::string text(int field, int prompt) const {
    const char* item = occ_text(record, field, prompt);
    return {item, static_cast<std::size_t>(text_length(item))};
  }
  int number(int field, int prompt) const { return num_text_to_short(occ_text(record, field, prompt)); }
  void put(int field, int prompt, const std::string& item) const {
    occ_put_text2(record, field, prompt, item.c_str());
  }
  void put(int field, int prompt, std::int64_t n) const { put(field, prompt, std::to_string(n)); }

  // 0 on any other screen
  int labelled(const char* label) const {
    if (!is_valid(record)) return 0;
    // The search ends at prompt 31: 32 is the frame, and what lies behind it belongs to the
    // report.
    for (int prompt = 1; prompt < standing_prompts; ++prompt)
      if (text(columns::label, prompt) == label) return prompt;
    return 0;
  }

  // Takes the fields from patch_text up to, but without, tooltips, so it depends on the order of
  // the columns. The label is emptied, as it names the sample and not its copy.
  void copy(int from, int to) const {
    for (int field = columns::patch_text; field < columns::tooltips; ++field)
      put(field, to, text(field, from));
    put(columns::label, to, "");
  }
};

// Whatever a program asks for stays within what a window can be.
int pixels(const std::string& text) { return std::clamp(num_text_to_short(text.c_str()), 0, 2000); }

// The designer has codes for the lower 30 bits. Where nothing can be typed the cursor doesn't go, and a list
// opens when it's asked for. What a report proposes gives way to the first key. What looks like a date is
// one, also without its code.
std::uint64_t flags_of(const std::string& told, const std::string& picture, bool has_field) {
  // Keeps bits 0 to 29; whatever a program sets in bits 30 and 31 is dropped here.
  constexpr std::uint32_t designers = (1u << 30) - 1;
  std::uint32_t flags = num_text_to_long(told.c_str()) & designers;
  if (flags & prompt_flag::list_button) flags &= ~prompt_flag::opens_list;
  if (picture.starts_with("##/##/##")) flags |= prompt_flag::date;
  // By now the date bit may come from the code or from the picture. Flags of the second word go
  // into the upper 32 bits of the result.
  const std::uint64_t further = flags & prompt_flag::date ? prompt_flag2::looks_back : 0;
  return further << 32 | flags | (has_field ? field_flag::select_on_entry : prompt_flag::display_only);
}

struct binding {
  const char *module, *function;
  std::uint32_t mask;
  std::string argument_text = {};
  int argument = 0;
};

// Writes five parallel lists with \xFE between their items: the third item of each belongs to the
// third binding. A function that find_export doesn't know is left out of all five, so that they
// stay in step.
void bind(const definition& d, int prompt, const std::vector<binding>& bindings) {
  std::string modules, functions, arguments, argument_texts, masks;
  for (const binding& b : bindings) {
    const module_export* wanted = find_export(b.module, b.function);
    if (!wanted) continue;
    const auto add = [&](std::string& list, const std::string& item) {
      list += (modules.empty() ? "" : "\xFE") + item;
    };
    add(functions, std::to_string(wanted->number));
    // No argument still makes an empty item, else the later ones would move up to the wrong
    // function.
    add(arguments, b.argument ? std::to_string(b.argument) : "");
    add(argument_texts, b.argument_text);
    add(masks, std::to_string(b.mask));
    // Must be added last: add() takes an empty `modules` as the sign of the first binding. Added
    // earlier, it would put a separator before the first item of the other lists.
    add(modules, std::to_string(module_number(b.module)));
  }
  d.put(columns::prompt_modules, prompt, modules);
  d.put(columns::prompt_functions, prompt, functions);
  d.put(columns::prompt_arguments, prompt, arguments);
  d.put(columns::prompt_argument_texts, prompt, argument_texts);
  d.put(columns::prompt_masks, prompt, masks);
}

// Each prompt calls its own entry of the program when it's left. One that asks for a record has looked it up
// then; its button lists them, and F1 shows the one that it has.
void bind_functions(const definition& d, int prompt, const std::string& record) {
  constexpr int entries_before = 2;
  constexpr std::uint32_t leaving = 0x1F;  // events 1 to 5
  // Prompt 33 passes 33 - 32 + 2 = 3, prompt 34 passes 4.
  const binding entry{"runner", "basic", leaving, "", prompt - standing_prompts + entries_before};
  if (record.empty()) return bind(d, prompt, {entry});
  constexpr std::uint32_t typed = event_mask::when_changed | event_mask::event(field_event::exit_char);
  bind(d, prompt,
       {{"screen", "type_star", event_mask::key(event_key::list)},
        {"get", "shelp_any", event_mask::key(key::f1), record.substr(0, record.find(' '))},
        {"get", "look_up_selection", typed, record},
        entry});
}

// What is told sign by sign must fit into its field: ##/##/####, or ** for the letters of a state.
int width_of_picture(const std::string& picture) {
  constexpr int letters = 16, frame = 14;
  // With 0 the width that was told stands, since the caller takes the larger of the two.
  if (picture.find_first_of("#*") == std::string::npos) return 0;
  const font_metrics& in = metrics_of(find_font({.height = letters}));
  int width = frame;
  for (const char c : picture)
    if (c != '>' && c != '\\')
      width += in.advance[static_cast<unsigned char>(c == '#' ? '0' : c == '*' ? 'M' : c)];
  return width;
}

// Blanks before a label were meant to bring it to its field. One that is too wide for its box gets narrower.
std::string fitted_label(std::string text, int width) {
  const bool at_right = text.starts_with("  ");
  // In a text of blanks nothing is found, and the size as the limit erases it all.
  text.erase(0, std::min(text.find_first_not_of(' '), text.size()));
  constexpr int air = 8;
  const std::string room = std::to_string(width - air);
  if (text.empty() || text.starts_with("{{") || width <= air) return text;
  // In a box 108 wide, "  Name" becomes "{{r100,sq100}}Name" and "Name" becomes "{{sq100}}Name".
  return "{{" + (at_right ? "r" + room + "," : "") + "sq" + room + "}}" + text;
}

// Finds the smallest rectangle round the labels and fields of the report's prompts and widens it
// by `air`. It reads x as the column behind y and depth as the one behind width, so these pairs
// must stay neighbours.
void put_frame(const definition& d, int last_prompt) {
  constexpr int air = 25;
  int left = INT16_MAX, top = INT16_MAX, right = 0, bottom = 0;
  for (int prompt = standing_prompts + 1; prompt <= last_prompt; ++prompt)
    for (const auto& [y, width] :
         {std::pair{columns::patch_y, columns::patch_width}, {columns::mask_y, columns::mask_width}}) {
      if (!d.number(width, prompt)) continue;
      top = std::min(top, d.number(y, prompt));
      left = std::min(left, d.number(y + 1, prompt));
      right = std::max(right, d.number(y + 1, prompt) + d.number(width, prompt));
      bottom = std::max(bottom, d.number(y, prompt) + d.number(width + 1, prompt));
    }
  if (!right) return;
  // The width is taken from the left edge after this step: 100 to 400 gives left 75 and width 350.
  // With left at 10 it stops at 0, and the width is 425.
  left = std::max(left - air, 0);
  top = std::max(top - air, 0);
  d.put(columns::flags, frame, prompt_flag::display_only);
  d.put(columns::patch_text, frame, " ");
  d.put(columns::patch_y, frame, top);
  d.put(columns::patch_x, frame, left);
  d.put(columns::patch_width, frame, right + air - left);
  d.put(columns::patch_depth, frame, bottom + air - top);
  for (const int look : {columns::patch_look, columns::patch_current_look})
    d.put(look, frame, box_look::inner_line);
}
}

void put_launch_title(const char* title) {
  const definition d;
  if (const int prompt = d.labelled("TITLE"))
    occ_put_text2(0, prompt, 1, fitted_label(title, d.number(columns::mask_width, prompt)).c_str());
  set_task_caption(current_pws(), title);
}

// It looks like the screen's sample, but for what is told.
bool put_launch_prompt(int prompt, const std::array<std::string, launch_prompt_texts>& told,
                       const std::string& record) {
  const definition d;
  const int sample = d.labelled(record.empty() ? "SAMPLE" : "RECORD");
  // Checked before anything is written, so a refused prompt leaves the record as it was.
  if (!sample || prompt <= standing_prompts || prompt > most_prompts) return false;
  // If 32 prompts exist and 35 is wanted, 33 and 34 first become copies of the unseen one.
  for (int gap = occ_count(d.record, columns::flags) + 1; gap < prompt; ++gap) d.copy(unseen, gap);
  d.copy(sample, prompt);
  const auto& [label_y, label_x, label_width, label_depth, label, y, x, width, depth, picture, scroll_width,
               label_look, look, flags, allowed, default_text, help_y, help_x, help] = told;
  // An empty width is passed on as it is below, so a picture alone doesn't give a prompt a field.
  const std::string wide_enough = std::to_string(std::max(pixels(width), width_of_picture(picture)));
  // The pairs hold references, so the widened width needs a named string that lives as long as
  // they do.
  const std::pair<int, const std::string&> measures[] = {
      {columns::patch_y, label_y},
      {columns::patch_x, label_x},
      {columns::patch_width, label_width},
      {columns::patch_depth, label_depth},
      {columns::mask_y, y},
      {columns::mask_x, x},
      {columns::mask_width, width.empty() ? width : wide_enough},
      {columns::mask_depth, depth},
      {columns::wrap_width, scroll_width},
      {columns::more_help, help_y},
      {columns::still_more_help, help_x}};
  for (const auto& [field, text] : measures) d.put(field, prompt, pixels(text));
  constexpr std::size_t longest = 500;
  std::string help_lines = help.substr(0, longest);
  std::replace(help_lines.begin(), help_lines.end(), '\\', '\xFE');
  constexpr std::string_view rule = "[line]";
  // Only the first [line] becomes a rule. It is put in after the cut to 500, which therefore can't
  // split the command.
  if (const std::size_t at = help_lines.find(rule); at != std::string::npos)
    help_lines.replace(at, rule.size(), "{{v8,hl200}}");
  d.put(columns::help, prompt, help_lines);
  d.put(columns::patch_text, prompt, fitted_label(label.substr(0, longest), pixels(label_width)));
  d.put(columns::picture, prompt, picture.substr(0, longest));
  d.put(columns::choices, prompt, allowed.substr(0, longest));
  d.put(columns::default_text, prompt, default_text.substr(0, longest));
  d.put(columns::flags, prompt,
        flags_of(flags, picture, !picture.empty() && pixels(width) && pixels(depth)) |
            (record.empty() ? 0 : prompt_flag::list_button));
  // Without a look of its own the prompt keeps the one copied from the sample.
  if (!label_look.empty()) d.put(columns::patch_look, prompt, flags_from_text(label_look.c_str()));
  if (!look.empty()) d.put(columns::mask_look, prompt, flags_from_text(look.c_str()));
  bind_functions(d, prompt, record);
  return true;
}

void finish_launch_screen(int last_prompt) {
  const definition d;
  constexpr std::uint32_t no_cursor =
      prompt_flag::display_only | prompt_flag::hidden | prompt_flag::hot_spot | prompt_flag::only_by_jump;
  // Finds the first prompt with none of these four flags: if 33 is display_only and 34 can be
  // typed in, the cursor starts at 34.
  int first = standing_prompts + 1;
  while (first <= last_prompt && num_text_to_long(d.text(columns::flags, first).c_str()) & no_cursor) ++first;
  if (first <= last_prompt) {  // else the cursor needs the sample
    d.put(columns::flags, d.labelled("SAMPLE"), prompt_flag::hidden | prompt_flag::display_only);
    put_fixed_int(d.record, ::screen::fixed::first_prompt, first);
  }
  put_frame(d, last_prompt);
  nullscreenarrays(d.record);
}

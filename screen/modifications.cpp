// What a company has changed in the prompts of a stored screen. The changes lie beside the screen under its
// name and are done to the definition each time that it has been loaded.
#include "corekit/corekit.h"
#include "prompt_entry.h"
#include "record/directory.h"
#include "screen.h"
#include "slotio/items.h"
#include "tables/dd.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;

static std::uint64_t second_word(std::uint32_t bits) { return static_cast<std::uint64_t>(bits) << 32; }

// Fields of the record of changes, one line a prompt. "Y" raises the flags, "N" lowers them.
static constexpr int label_field = 2, default_field = 3, next_field = 23;
static const struct {
  int field;
  std::uint64_t flags;
} switches[] = {
    {4, prompt_flag::only_by_jump},
    {5, field_flag::no_changes},
    {6, prompt_flag::display_only},
    {13, prompt_flag::required},
    {7, second_word(prompt_flag2::guarded_amount)},
    {8, prompt_flag::hidden},
    {9, field_flag::help_on_entry},
    {10, prompt_flag::list_button},
    {11, prompt_flag::list_button | prompt_flag::opens_list},
    {28, field_flag::upper_case},
    {17, second_word(prompt_flag2::needs_supervisor)},
};
static constexpr struct {
  int field, column;
} texts[] = {{14, columns::help},       {15, columns::more_help}, {16, columns::still_more_help},
             {19, columns::patch_y},    {20, columns::patch_x},   {24, columns::patch_width},
             {25, columns::patch_depth}};
// A second column follows by the same amount, unless it's 0.
static constexpr struct {
  int field, column, follower;
} moves[] = {{21, columns::mask_y, columns::big_mask_y},
             {22, columns::mask_x, columns::big_mask_x},
             {26, columns::mask_width, columns::wrap_width},
             {27, columns::mask_depth, columns::big_mask_depth}};

struct changed_prompt {
  record_buffer *definition, *changes;
  int prompt, line;

  std::string wanted(int field) const { return text_in(changes, field, line); }
  int number(int column) const { return num_text_to_short(occ_text(definition, column, prompt)); }
  void put(int column, const std::string& text) const {
    occ_put_text2(definition, column, prompt, text.c_str());
  }
  void put(int column, int number) const { put(column, std::to_string(number)); }
};

// The button of a list takes its room from the field's right edge.
static void make_room_for_button(const changed_prompt& p) {
  const int edge = columns::mask_frame + 3;
  const int before = text_in(p.definition, edge, p.prompt).empty() ? 4 : p.number(edge);
  const int after = before == 4 ? 14 : before < 4 ? before + 12 : std::max(before, 14);
  p.put(edge, after);
  const int wrap = p.number(columns::wrap_width);
  if (wrap && after != before) p.put(columns::wrap_width, std::max(wrap - (after - before), 0));
}

static void change_flags(const changed_prompt& p) {
  std::uint64_t raised = 0, lowered = 0;
  for (const auto& s : switches) {
    const std::string answer = p.wanted(s.field);
    if (answer == "Y") raised |= s.flags;
    if (answer == "N") lowered |= s.flags;
  }
  const std::uint64_t before = text_to_int64(occ_text(p.definition, columns::flags, p.prompt));
  const std::uint64_t after = (before & ~lowered) | raised;
  if (after & prompt_flag::hidden) p.put(columns::page, "");
  if (!(before & prompt_flag::list_button) && after & prompt_flag::list_button &&
      !(after & prompt_flag::opens_list))
    make_room_for_button(p);
  char text[24];
  p.put(columns::flags, num_long_to_text(after, text, 23));
}

static void change_texts(const changed_prompt& p) {
  if (const std::string label = p.wanted(12); !label.empty()) {
    p.put(columns::patch_text, label);
    p.put(columns::patch_text_x, 0);
    p.put(columns::patch_text_y, 0);
  }
  // Texts in square brackets mean something to the modules.
  const std::string text = p.wanted(default_field);
  if (!text.empty() && text.rfind("[#", 0) != 0 && (text.size() < 3 || text[2] != ']'))
    p.put(columns::default_text, text);
  for (const auto& t : texts)
    if (const std::string value = p.wanted(t.field); !value.empty()) p.put(t.column, value);
}

static void change_places(const changed_prompt& p) {
  for (const auto& m : moves) {
    const std::string value = p.wanted(m.field);
    if (value.empty()) continue;
    const int by = num_text_to_short(value.c_str()) - p.number(m.column);
    p.put(m.column, value);
    if (const int follower = p.number(m.follower)) p.put(m.follower, follower + by);
  }
  if (const std::string page = p.wanted(18); !page.empty()) p.put(columns::page, page);
  if (const std::string next = p.wanted(next_field); !next.empty()) {
    const int prompt = find_label(next.c_str());
    p.put(columns::next_prompt, prompt);
    if (p.line == 1) put_fixed_int(p.definition, ::screen::fixed::first_prompt, prompt);
  }
}

void load_screen_mods(const char* name) {
  trace_scope trace(567);
  PWS* task = current_pws();
  const record_ptr changes = find_in_directory(task->task_database, name, dd::type::modification);
  if (!changes) return;
  const flag_scope quiet(task, flag::quiet);
  const int lines = occ_count(changes.get(), label_field);
  for (int line = 1; line <= lines; ++line) {
    const int prompt = find_label(occ_text(changes.get(), label_field, line));
    if (!prompt) continue;
    const changed_prompt p{task->screen_record, changes.get(), prompt, line};
    change_flags(p);
    change_texts(p);
    change_places(p);
  }
}

// The changes are done to the definition each time that it has been loaded.
#include "modifications.h"
#include "corekit/corekit.h"
#include "prompt_table.h"
#include "record/directory.h"
#include "slotio/items.h"
#include "tables/dd.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;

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

static bool has_list(const changed_prompt& p) {
  return text_to_int64(occ_text(p.definition, columns::flags, p.prompt)) & prompt_flag::list_button;
}

static void change_flags(const changed_prompt& p) {
  std::uint64_t raised = 0, lowered = 0;
  for (const prompt_change::flags_changed& s : prompt_change::switches) {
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

// Once a list is gone, its choices are no usual text.
static void drop_choices(const changed_prompt& p) {
  const std::string text = text_in(p.definition, columns::default_text, p.prompt);
  if (text.find(';') != text.npos) p.put(columns::default_text, "");
}

static void change_texts(const changed_prompt& p) {
  if (const std::string label = p.wanted(prompt_change::caption); !label.empty()) p.put(columns::patch_text, label);
  // Texts in square brackets mean something to the modules.
  const std::string text = p.wanted(prompt_change::default_text);
  if (!text.empty() && text.rfind("[#", 0) != 0 && (text.size() < 3 || text[2] != ']'))
    p.put(columns::default_text, text);
  for (const auto& t : prompt_change::texts)
    if (const std::string value = p.wanted(t.field); !value.empty()) p.put(t.column, value);
}

static void change_places(const changed_prompt& p) {
  for (const auto& m : prompt_change::moves) {
    const std::string value = p.wanted(m.field);
    if (value.empty()) continue;
    const int by = num_text_to_short(value.c_str()) - p.number(m.column);
    p.put(m.column, value);
    if (const int follower = p.number(m.follower)) p.put(m.follower, follower + by);
  }
  if (const std::string page = p.wanted(prompt_change::page); !page.empty()) p.put(columns::page, page);
  if (const std::string next = p.wanted(prompt_change::next); !next.empty())
    p.put(columns::next_prompt, label_in(p.definition, next.c_str()));
}

void change_prompts(record_buffer* definition, record_buffer* changes) {
  if (const int first = label_in(definition, text_in(changes, prompt_change::next).c_str()))
    put_fixed_int(definition, ::screen::fixed::first_prompt, first);
  const int lines = occ_count(changes, prompt_change::label);
  for (int line = 1; line <= lines; ++line) {
    const int prompt = label_in(definition, text_in(changes, prompt_change::label, line).c_str());
    if (!prompt) continue;
    const changed_prompt p{definition, changes, prompt, line};
    const bool had_list = has_list(p);
    change_flags(p);
    change_texts(p);
    if (had_list && !has_list(p)) drop_choices(p);
    change_places(p);
  }
}

void load_screen_mods(const char* name) {
  trace_scope trace(567);
  PWS* task = current_pws();
  const record_ptr changes = find_in_directory(task->task_database, name, dd::type::modification);
  const flag_scope quiet(task, flag::quiet);
  if (changes) change_prompts(task->screen_record, changes.get());
}

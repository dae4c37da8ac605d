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

// Applies a company's changes to a screen definition that has just been loaded, then closes the
// holes that hidden columns leave in lists. load_screen_mods notes the visible columns first,
// because hiding a prompt empties its page; change_prompts then works through the change record,
// and give_room_away widens neighbours. A changed_prompt ties one line of the changes to one
// prompt, and the helpers read and write through it. All of them alter the definition in place, so
// later steps see what earlier ones wrote.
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
  // An edge that is empty or 4 becomes 14, one of 2 becomes 14 as well, 6 is raised to 14, and 20
  // stays.
  const int after = before == 4 ? 14 : before < 4 ? before + 12 : std::max(before, 14);
  p.put(edge, after);
  // The text wraps earlier by what the edge has gained: 100 becomes 90 when the edge goes from 4
  // to 14. A width of 0 is left alone.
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
  // Raising comes last and wins: with "N" in field 10 and "Y" in field 11, the list button is set.
  const std::uint64_t after = (before & ~lowered) | raised;
  if (after & prompt_flag::hidden) p.put(columns::page, "");
  // Only for a button that wasn't there before; otherwise the room would be taken again.
  if (!(before & prompt_flag::list_button) && after & prompt_flag::list_button &&
      !(after & prompt_flag::opens_list))
    make_room_for_button(p);
  char text[24];
  p.put(columns::flags, num_long_to_text(after, text, 23));
}

// Once a list is gone, its choices are no usual text.
static void drop_choices(const changed_prompt& p) {
  const std::string text = text_in(p.definition, columns::default_text, p.prompt);
  // Runs after change_texts, so a default text that the company has just entered is examined too.
  if (text.find(';') != text.npos) p.put(columns::default_text, "");
}

static void change_texts(const changed_prompt& p) {
  if (const std::string label = p.wanted(prompt_change::caption); !label.empty()) p.put(columns::patch_text, label);
  // Texts in square brackets mean something to the modules.
  const std::string text = p.wanted(prompt_change::default_text);
  // Refuses what starts with "[#" or has a closing bracket as its third character, such as "[A]";
  // "[AB]" is accepted. The size is tested first to keep text[2] within the text.
  if (!text.empty() && text.rfind("[#", 0) != 0 && (text.size() < 3 || text[2] != ']'))
    p.put(columns::default_text, text);
  for (const auto& t : prompt_change::texts)
    if (const std::string value = p.wanted(t.field); !value.empty()) p.put(t.column, value);
}

static void change_places(const changed_prompt& p) {
  for (const auto& m : prompt_change::moves) {
    const std::string value = p.wanted(m.field);
    if (value.empty()) continue;
    // Taken before the new value is put, or the difference would be 0. If mask_x goes from 100 to
    // 120, a big_mask_x of 140 follows to 160.
    const int by = num_text_to_short(value.c_str()) - p.number(m.column);
    p.put(m.column, value);
    if (const int follower = p.number(m.follower)) p.put(m.follower, follower + by);
  }
  if (const std::string page = p.wanted(prompt_change::page); !page.empty()) p.put(columns::page, page);
  if (const std::string next = p.wanted(prompt_change::next); !next.empty())
    p.put(columns::next_prompt, label_in(p.definition, next.c_str()));
}

void change_prompts(record_buffer* definition, record_buffer* changes) {
  // Stands outside the loop because this entry needs no prompt label, and without labels the loop
  // doesn't run.
  if (const int first = label_in(definition, text_in(changes, prompt_change::next).c_str()))
    put_fixed_int(definition, ::screen::fixed::first_prompt, first);
  const int lines = occ_count(changes, prompt_change::label);
  for (int line = 1; line <= lines; ++line) {
    const int prompt = label_in(definition, text_in(changes, prompt_change::label, line).c_str());
    // A label that the definition doesn't have is passed over, and the other lines still count.
    if (!prompt) continue;
    const changed_prompt p{definition, changes, prompt, line};
    // Has to be asked before change_flags, which may take the list away.
    const bool had_list = has_list(p);
    change_flags(p);
    change_texts(p);
    if (had_list && !has_list(p)) drop_choices(p);
    change_places(p);
  }
}

// A list has no holes: where the company hides a column, the one beside it becomes wider --------------------

struct list_column {
  // Edges and flags are read from the definition at each call, so copies of a column see at once
  // that it has been widened or hidden.
  record_buffer* definition;
  int prompt, list;
  std::string pages;  // as delivered: a hidden column stands on none

  int number(int column) const { return static_cast<int>(number_in(definition, column, prompt)); }
  int left() const { return number(columns::mask_x); }
  int right() const { return left() + number(columns::mask_width); }
  bool is_hidden() const { return number_in(definition, columns::flags, prompt) & prompt_flag::hidden; }
  void reach(int from, int to) const {
    for (const int x : {columns::patch_x, columns::mask_x}) put_number_in(definition, x, prompt, from);
    for (const int width : {columns::patch_width, columns::mask_width})
      put_number_in(definition, width, prompt, to - from);
  }
};

static std::vector<list_column> shown_columns(record_buffer* definition) {
  std::vector<list_column> shown;
  for (int n = occ_count(definition, columns::group_head); n > 0; --n) {
    const auto list = static_cast<int>(number_in(definition, columns::group_head, n));
    // Columns hidden as delivered are left out: only holes that the company makes are closed.
    const bool takes_room =
        !(number_in(definition, columns::flags, n) & (prompt_flag::hidden | prompt_flag::special));
    if (list && takes_room) shown.push_back({definition, n, list, text_in(definition, columns::page, n)});
  }
  return shown;
}

// False: there is none beside it on the same pages, or the company has put another one into the hole.
static bool give_room_away(const list_column& gone, const std::vector<list_column>& all) {
  const int left = gone.left(), right = gone.right();
  const list_column *before = nullptr, *behind = nullptr;
  for (const list_column& c : all) {
    if (c.list != gone.list || c.is_hidden()) continue;
    const bool goes_with_it = c.pages == gone.pages;
    if (!goes_with_it && !list_shares_item(c.pages.c_str(), gone.pages.c_str())) continue;
    // Touching isn't overlapping: for a hole from 100 to 150, a column that starts at 150 is a
    // neighbour, one that starts at 140 fills the hole.
    if (c.left() < right && c.right() > left) return false;
    if (goes_with_it && c.right() == left) before = &c;
    if (goes_with_it && c.left() == right) behind = &c;
  }
  // The column on the left is preferred: one from 50 to 100 then reaches to 150. Only without it
  // does the right one start earlier.
  if (before)
    before->reach(before->left(), right);
  else if (behind)
    behind->reach(left, behind->right());
  return before || behind;
}

void load_screen_mods(const char* name) {
  trace_scope trace(567);
  PWS* task = current_pws();
  const record_ptr changes = find_in_directory(task->task_database, name, dd::type::modification);
  if (!changes) return;
  const flag_scope quiet(task, flag::quiet);
  const std::vector<list_column> all = shown_columns(task->screen_record);
  change_prompts(task->screen_record, changes.get());
  std::vector<list_column> gone;  // of two side by side, the second may have to go first
  std::ranges::copy_if(all, std::back_inserter(gone), &list_column::is_hidden);
  // The test itself does the widening. With A, B and C side by side and B and C hidden, C may find
  // no neighbour in the first round; once A has taken B's room, it touches C and takes that in the
  // next. A round that closes nothing ends the loop.
  while (std::erase_if(gone, [&](const list_column& c) { return give_room_away(c, all); })) {
  }
}

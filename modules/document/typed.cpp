#include "typed.h"
#include <algorithm>

#include "inside.h"
#include "lines.h"
#include "prompt_entry.h"
#include "tables/screen.h"

namespace {

constexpr char marks_begin[] = "@TY";

std::string label_of(int prompt) {
  return text_in(current_pws()->screen_record, screen::text::label, prompt);
}

// The prompt of the head, or the column of its list, that tells which cells were typed.
field marks_beside(field f) {
  const PWS* const task = current_pws();
  const prompt_entry* const own = task->entry(f);
  const column labels(task->screen_record, screen::text::label);
  for (int n = 1; own && n <= task->maxprompt; ++n)
    if (labels[n].starts_with(marks_begin) && task->entry(n)->group_head == own->group_head)
      return {static_cast<std::uint16_t>(n), f.copy};
  return {};
}

// "UC=1f09a3,PR=77e1": the labels of the cells that were typed, and what stood there then, in short.
struct typed_mark {
  std::string label, text;
  bool operator==(const typed_mark&) const = default;
};

std::string in_short(const std::string& text) {
  char digits[12];
  std::snprintf(digits, sizeof digits, "%x", text_hash(text.c_str()));
  return digits;
}

std::vector<typed_mark> marks_in(const std::string& all) {
  std::vector<typed_mark> marks;
  for (std::size_t at = 0; at < all.size();) {
    const std::size_t end = std::min(all.find(',', at), all.size()), sign = all.find('=', at);
    if (sign < end) marks.push_back({all.substr(at, sign - at), all.substr(sign + 1, end - sign - 1)});
    at = end + 1;
  }
  return marks;
}

void put_marks(field at, const std::vector<typed_mark>& marks, int line) {
  std::string all;
  for (const typed_mark& m : marks) all += (all.empty() ? "" : ",") + m.label + '=' + m.text;
  if (at.text(line) != all) at.put(all, line);
}

// Values that belong to a field stand in the hidden prompts behind it, which have no labels of their own.
int last_behind(field f) {
  const PWS* const task = current_pws();
  const auto belongs = [&](int n) {
    const prompt_entry* const p = n <= task->maxprompt ? task->entry(n) : nullptr;
    const std::string label = p && p->flags & prompt_flag::hidden ? label_of(n) : "own";
    return label.empty() || label == "$$";
  };
  int last = f;
  while (belongs(last + 1)) ++last;
  return last;
}

template <class change>
void for_all_marks(const change& follow) {
  const PWS* const task = current_pws();
  const column labels(task->screen_record, screen::text::label);
  for (int n = 1; n <= labels.lines(); ++n) {
    if (!labels[n].starts_with(marks_begin)) continue;
    const field at = prompt_field(n);
    for (int line = at.lines(); line; --line)
      if (!at.empty(line)) {
        std::vector<typed_mark> marks = marks_in(at.text(line));
        follow(marks, line);
        put_marks(at, marks, line);
      }
  }
}

}

static bool has_mark(field f, const std::string& text, int line) {
  const field at = f && !text.empty() ? marks_beside(f) : field{};
  if (at.empty(line)) return false;
  const typed_mark wanted{label_of(f), in_short(text)};
  return std::ranges::count(marks_in(at.text(line)), wanted);
}

bool is_typed(field f, int line) { return has_mark(f, f.text(line), line); }
bool was_typed(field f, int line) { return has_mark(f, current_pws()->before_text, line); }

void forget_typed(field f, int line) {
  const field at = f ? marks_beside(f) : field{};
  if (at.empty(line)) return;
  std::vector<typed_mark> marks = marks_in(at.text(line));
  std::erase_if(marks, [label = label_of(f)](const typed_mark& m) { return m.label == label; });
  put_marks(at, marks, line);
}

void mark_typed(field f, int line) {
  forget_typed(f, line);
  const field at = f && !f.empty(line) ? marks_beside(f) : field{};
  if (!at) return;
  std::vector<typed_mark> marks = marks_in(at.text(line));
  marks.push_back({label_of(f), in_short(f.text(line))});
  put_marks(at, marks, line);
}

std::vector<field> typed_beside(field f, int line) {
  std::vector<field> all;
  for (const typed_mark& m : marks_in(marks_beside(f).text(line)))
    if (const field typed = labelled(m.label.c_str()); is_typed(typed, line)) all.push_back(typed);
  return all;
}

void note_typed_cell() {
  const PWS* const task = current_pws();  // the field's functions may have moved the cursor on
  if (was_edited()) mark_typed(prompt_field(task->input_prompt), std::max<int>(task->input_line, 1));
}

void drop_former_marks() {
  for_all_marks([](std::vector<typed_mark>& marks, int line) {
    std::erase_if(marks, [line](const typed_mark& m) {
      return in_short(labelled(m.label.c_str()).text(line)) != m.text;
    });
  });
}

void renew_marks() {
  for_all_marks([](std::vector<typed_mark>& marks, int line) {
    for (typed_mark& m : marks) m.text = in_short(labelled(m.label.c_str()).text(line));
  });
}

typed_cells::typed_cells(const std::vector<field>& fields, int line) {
  for (const field f : fields) {
    if (!is_typed(f, line)) continue;
    cells.push_back({f, {}});
    for (int n = f; n <= last_behind(f); ++n)
      cells.back().values.emplace_back(prompt_field(n).text(line), prompt_field(n).link(line));
  }
}

bool typed_cells::has(field f) const {
  return std::ranges::any_of(cells, [f](const cell& c) { return c.at == f; });
}

void typed_cells::put(int line) const {
  for (const cell& c : cells)
    for (int n = 0; n < std::ssize(c.values); ++n)
      c.at.behind(n).put_linked(c.values[n].first, c.values[n].second, line);
}

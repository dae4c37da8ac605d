#include "typed.h"
#include <algorithm>

#include "forex/forex.h"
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

std::string in_short(const std::string& text) {
  char digits[12];
  std::snprintf(digits, sizeof digits, "%x", text_hash(text.c_str()));
  return digits;
}

// What an amount is in the company's own currency: in another one it still is what he has typed. "": the cell
// has no twin (forex.h).
std::string at_home(field f, int line) {
  if (label_of(f + 1) != "$$") return "";
  const std::string twin = f.behind(1).text(line);
  return in_short(twin.empty() ? std::to_string(f.number(line) * fx::twin_factor) : twin);
}

// "PR=1f09a3:77e1": the labels of the cells that were typed, and what stood there then, in short.
struct typed_mark {
  std::string label, text, home;

  typed_mark(field f, int line) : label(label_of(f)), text(in_short(f.text(line))), home(at_home(f, line)) {}
  typed_mark(std::string of, const std::string& told) : label(std::move(of)) {
    const std::size_t sign = std::min(told.find(':'), told.size());
    text = told.substr(0, sign);
    if (sign < told.size()) home = told.substr(sign + 1);
  }
  bool is_of(const typed_mark& cell) const {
    return label == cell.label && (text == cell.text || (!home.empty() && home == cell.home));
  }
};

std::vector<typed_mark> marks_in(const std::string& all) {
  std::vector<typed_mark> marks;
  for (std::size_t at = 0; at < all.size();) {
    const std::size_t end = std::min(all.find(',', at), all.size()), sign = all.find('=', at);
    if (sign < end) marks.emplace_back(all.substr(at, sign - at), all.substr(sign + 1, end - sign - 1));
    at = end + 1;
  }
  return marks;
}

void put_marks(field at, const std::vector<typed_mark>& marks, int line) {
  std::string all;
  for (const typed_mark& m : marks)
    all += (all.empty() ? "" : ",") + m.label + '=' + m.text + (m.home.empty() ? "" : ":") + m.home;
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

bool is_typed(field f, int line) {
  const field at = f && !f.empty(line) ? marks_beside(f) : field{};
  if (at.empty(line)) return false;
  const typed_mark now(f, line);
  return std::ranges::any_of(marks_in(at.text(line)), [&](const typed_mark& m) { return m.is_of(now); });
}

bool was_typed(field f, int line) {
  const typed_mark before(label_of(f), in_short(current_pws()->before_text));
  const std::vector<typed_mark> marks = marks_in(marks_beside(f).text(line));
  return *current_pws()->before_text &&
         std::ranges::any_of(marks, [&](const typed_mark& m) { return m.is_of(before); });
}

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
  marks.emplace_back(f, line);
  put_marks(at, marks, line);
}

conversion::~conversion() {
  if (!was_typed) return;
  const field beside = marks_beside(at);
  std::vector<typed_mark> marks = marks_in(beside.text(line));
  const auto own = std::ranges::find(marks, label_of(at), &typed_mark::label);
  if (own == marks.end() || at.empty(line)) {
    mark_typed(at, line);
  } else {
    *own = typed_mark(at, line);
    put_marks(beside, marks, line);
  }
}

bool is_typed_after(field f, field other, int line) {
  if (!is_typed(f, line)) return false;
  const std::vector<typed_mark> marks = marks_in(marks_beside(f).text(line));
  const auto mark_of = [&marks](field at) {
    return std::ranges::find(marks, label_of(at), &typed_mark::label);
  };
  return mark_of(other) < mark_of(f);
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
    std::erase_if(
        marks, [line](const typed_mark& m) { return !m.is_of(typed_mark(labelled(m.label.c_str()), line)); });
  });
}

void renew_marks() {
  for_all_marks([](std::vector<typed_mark>& marks, int line) {
    for (typed_mark& m : marks) m = typed_mark(labelled(m.label.c_str()), line);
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

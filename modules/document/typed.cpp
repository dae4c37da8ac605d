#include "typed.h"
#include <algorithm>
#include <charconv>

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

// The hidden prompts that tell which cells were typed: that of the head, and a column in each list.
std::vector<field> all_with_marks() {
  std::vector<field> all;
  std::uint16_t prompt = 0;
  for (const char* label = occ_text(current_pws()->screen_record, screen::text::label, 0); label;
       label = list_next(label)) {
    ++prompt;
    if (!std::strncmp(label, marks_begin, std::strlen(marks_begin))) all.push_back({prompt});
  }
  return all;
}

field marks_beside(field f) {
  const PWS* const task = current_pws();
  const prompt_entry* const own = task->entry(f);
  for (const field marks : all_with_marks())
    if (own && task->entry(marks)->group_head == own->group_head) return marks.in(f.copy);
  return {};
}

std::string in_short(const std::string& text) {
  char digits[8];
  return {digits, std::to_chars(digits, std::end(digits), text_hash(text.c_str()), 16).ptr};
}

// A field as its marks name it: a long document has many of them, and few such fields.
struct marked_field {
  field at;
  std::string label;
  bool has_twin;  // what its amounts are in the company's currency (forex.h)

  explicit marked_field(field f) : marked_field(f, label_of(f)) {}
  explicit marked_field(const std::string& known_as) : marked_field(labelled(known_as.c_str()), known_as) {}
  marked_field(field f, std::string known_as)
      : at(f), label(std::move(known_as)), has_twin(label_of(f + 1) == "$$") {}

  // In another currency an amount still is what he has typed.
  std::string at_home(int line) const {
    if (!has_twin) return "";
    const std::string twin = at.behind(1).text(line);
    return in_short(twin.empty() ? std::to_string(at.number(line) * fx::twin_factor) : twin);
  }
};

// "PR=1f09a3:77e1": the labels of the cells that were typed, and what stood there then, in short.
struct typed_mark {
  std::string label, text, home;

  typed_mark(const marked_field& f, int line)
      : label(f.label), text(in_short(f.at.text(line))), home(f.at_home(line)) {}
  typed_mark(field f, int line) : typed_mark(marked_field(f), line) {}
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

std::string as_text(const typed_mark& m) {
  return m.label + '=' + m.text + (m.home.empty() ? "" : ":") + m.home;
}

// Marks that begin with a sign tell something else of their field:
//
//   -XR=          the clerk has emptied it on a filed document: what stood there was wrong
//   <UP=125000    that was typed there, and has given way to a figure beside it
//   <QF=200:0     likewise, but nobody had typed it
//   ~QF=200       stood there before anybody typed
//   !AM=3100:20000  was typed there, for two pieces (kept_figures)
//   +IN=3         ends the marks that a copy of the line (Ctrl+G) has in common with the original above
constexpr char emptied_sign = '-', given_up_sign = '<', usual_sign = '~', told_sign = '!', copied_sign = '+',
               nobodys[] = "0";
std::string emptied_label(field f) { return emptied_sign + label_of(f); }
std::string label_given_up(field f) { return given_up_sign + label_of(f); }
std::string label_of_usual(field f) { return usual_sign + label_of(f); }

void put_marks(field at, const std::vector<typed_mark>& marks, int line) {
  std::string all;
  for (const typed_mark& m : marks) all += (all.empty() ? "" : ",") + as_text(m);
  if (at.text(line) != all) at.put(all, line);
}

// What was typed for the original holds on the copy until other goods are typed there: those have their own
// price.
bool is_replaced_on_copy(const typed_mark& m, field at, int line) {
  const PWS* const task = current_pws();
  if (m.label[0] != copied_sign || line != task->input_line || !was_edited()) return false;
  if (task->input_prompt != labelled(m.label.c_str() + 1)) return false;
  const auto is_same = [&m](const typed_mark& other) { return other.is_of(m); };
  while (--line > 0)
    if (std::ranges::any_of(marks_in(at.text(line)), is_same)) return true;
  return false;
}

std::vector<typed_mark> marks_on(field at, int line) {
  std::vector<typed_mark> marks = marks_in(at.text(line));
  const auto of_original = std::find_if(
      marks.rbegin(), marks.rend(), [&](const typed_mark& m) { return is_replaced_on_copy(m, at, line); });
  marks.erase(marks.begin(), of_original.base());
  return marks;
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

// Notes anew what stands in the cells that were typed: in all of them, or only where that is still the same.
// What another screen shows of the document stays noted.
void note_anew(bool also_changed_ones) {
  std::vector<marked_field> known;
  const auto field_of = [&known](const typed_mark& m) -> const marked_field& {
    const auto own = std::ranges::find(known, m.label, &marked_field::label);
    return own != known.end() ? *own : known.emplace_back(m.label);
  };
  for (const field at : all_with_marks())
    for (int line = 1, lines = at.lines(); line <= lines; ++line) {
      std::vector<typed_mark> marks;
      for (const typed_mark& noted : marks_in(at.text(line))) {
        if (noted.label[0] == emptied_sign) continue;  // it is filed anew
        const marked_field& f = field_of(noted);
        const typed_mark now = f.at ? typed_mark(f, line) : noted;
        if (also_changed_ones || noted.is_of(now)) marks.push_back(now);
      }
      put_marks(at, marks, line);
    }
}

// What its functions put there is the usual, even if he had typed the same. So it is where they pass over a
// 0.
bool is_being_emptied(field f, int line) {
  const PWS* const task = current_pws();  // they may have moved the cursor on
  const std::string_view typed = task->edit_text;
  const bool is_passed_over = typed.find_first_not_of("0.") == typed.npos && f.number(line);
  return task->input_prompt == f && std::max<int>(task->input_line, 1) == line && *task->before_text &&
         (typed.empty() || is_passed_over) && was_edited();
}
}

bool is_typed(field f, int line) {
  const field at = f && !f.empty(line) && !is_being_emptied(f, line) ? marks_beside(f) : field{};
  if (at.empty(line)) return false;
  const typed_mark now(f, line);
  return std::ranges::any_of(marks_on(at, line), [&](const typed_mark& m) { return m.is_of(now); });
}

int account_typed_above(field accounts, int line) {
  while (--line > 0 && !(accounts.link(line) && is_typed(accounts, line))) continue;
  return std::max(line, 0);
}

std::string marks_of(const char* label, const std::string& text) { return as_text({label, in_short(text)}); }

bool was_typed(field f, int line) {
  const typed_mark before(label_of(f), in_short(current_pws()->before_text));
  const std::vector<typed_mark> marks = marks_on(marks_beside(f), line);
  return *current_pws()->before_text &&
         std::ranges::any_of(marks, [&](const typed_mark& m) { return m.is_of(before); });
}

bool was_ever_typed(field f, int line) {
  return std::ranges::count(marks_on(marks_beside(f), line), label_of(f), &typed_mark::label);
}

void forget_typed(field f, int line) {
  const field at = f ? marks_beside(f) : field{};
  if (at.empty(line)) return;
  std::vector<typed_mark> marks = marks_on(at, line);
  std::erase_if(marks, [label = label_of(f)](const typed_mark& m) { return m.label == label; });
  put_marks(at, marks, line);
}

void hand_on_marks(field in_lines, int from, int to) {
  if (const field at = marks_beside(in_lines)) at.put(at.text(from), to);
}

void forget_words_of(const std::string& usual, field description, int line) {
  if (!usual.empty() && get::holds(description.text(line), usual)) forget_typed(description, line);
}

static void put_mark(field f, const typed_mark& now, int line) {
  const field at = marks_beside(f);
  if (!at) return;
  std::vector<typed_mark> marks = marks_on(at, line);
  std::erase_if(marks, [own = label_of(f), emptied = emptied_label(f)](const typed_mark& m) {
    return m.label == own || m.label == emptied;
  });
  marks.push_back(now);
  put_marks(at, marks, line);
}

void mark_typed(field f, int line) {
  if (!f || f.empty(line)) return forget_typed(f, line);
  put_mark(f, {f, line}, line);
}

void mark_as_own(field ordered, field delivered, int line) {
  if (was_ever_typed(ordered, line) || was_ever_typed(delivered, line)) return;
  mark_typed(ordered.empty(line) ? delivered : ordered, line);
}

bool is_emptied(field f, int line) {
  if (!f) return false;
  if (is_being_emptied(f, line)) return true;
  const std::vector<typed_mark> marks = marks_in(marks_beside(f).text(line));
  return std::ranges::count(marks, emptied_label(f), &typed_mark::label);
}

// Was typed before the other one. What stands there may have changed since.
static bool is_older(field f, field other, int line) {
  const std::vector<typed_mark> marks = marks_on(marks_beside(f), line);
  const auto mark_of = [&marks](field at) {
    return std::ranges::find(marks, label_of(at), &typed_mark::label);
  };
  return mark_of(other) != marks.end() && mark_of(f) < mark_of(other);
}

bool is_typed_after(field f, field other, int line) { return is_typed(f, line) && is_older(other, f, line); }

bool is_typed_itself(field f, field other, int line) {
  return is_typed(f, line) && !is_older(f, other, line);
}

void forget_given_up(field f, int line) {
  if (!has_given_way(f, line)) return;
  const field at = marks_beside(f);
  std::vector<typed_mark> marks = marks_in(at.text(line));
  std::erase_if(marks, [label = label_given_up(f)](const typed_mark& m) { return m.label == label; });
  put_marks(at, marks, line);
}

bool has_given_way(field f, int line) {
  return f && marks_beside(f).text(line).find(label_given_up(f) + '=') != std::string::npos;
}

// 0: there is none.
static std::size_t place_of_mark(const std::string& label, const std::string& marks) {
  const std::size_t place = (',' + marks).find(',' + label + '=');
  return place == marks.npos ? 0 : place + 1;
}

bool has_given_way_before(field f, field typed, int line) {
  const std::string marks = marks_beside(f).text(line);
  return has_given_way(f, line) &&
         place_of_mark(label_given_up(f), marks) < place_of_mark(label_of(typed), marks);
}

void set_aside(field f, int line) {
  forget_given_up(f, line);
  const field at = marks_beside(f);
  if (!at || f.empty(line)) return;
  std::vector<typed_mark> marks = marks_in(at.text(line));
  typed_mark& kept = marks.emplace_back(label_given_up(f), "");
  kept.text = f.text(line);
  kept.home = is_typed(f, line) ? "" : nobodys;
  put_marks(at, marks, line);
}

// What only follows from what stood in the other cell before is nobody's.
void give_way(field f, field to, int line) {
  if (is_typed_itself(f, to, line)) set_aside(f, line);
}

// What stands there now is his, and as old as what he had typed.
void renew_mark(field f, int line) {
  const field beside = marks_beside(f);
  std::vector<typed_mark> marks = marks_on(beside, line);
  const auto own = std::ranges::find(marks, label_of(f), &typed_mark::label);
  if (own == marks.end()) return mark_typed(f, line);
  *own = typed_mark(f, line);
  put_marks(beside, marks, line);
}

void mark_typed_first(field f, int line) {
  forget_typed(f, line);
  const field beside = marks_beside(f);
  if (!beside || f.empty(line)) return;
  std::vector<typed_mark> marks = marks_on(beside, line);
  marks.insert(marks.begin(), {f, line});
  put_marks(beside, marks, line);
}

bool take_back(field f, int line) {
  const std::vector<typed_mark> marks = marks_on(marks_beside(f), line);
  const auto kept = std::ranges::find(marks, label_given_up(f), &typed_mark::label);
  if (kept == marks.end()) return false;
  const bool was_typed = kept->home != nobodys;
  f.put(kept->text, line);
  forget_given_up(f, line);
  if (was_typed) renew_mark(f, line);
  return true;
}

// 0: it tells something else, or of another screen's cell.
static field cell_of_kept(const typed_mark& m) {
  return m.label[0] == told_sign ? labelled(m.label.c_str() + 1) : field{};
}

std::vector<kept_figure> kept_figures(field beside, int line) {
  std::vector<kept_figure> kept;
  for (const typed_mark& m : marks_on(marks_beside(beside), line))
    if (const field at = cell_of_kept(m))
      kept.push_back({at, text_to_int64(m.text.c_str()), text_to_int64(m.home.c_str())});
  return kept;
}

// What stands there already keeps its place: whatever a copied line has from the original goes with that.
void keep_figures(field beside, const std::vector<kept_figure>& kept, int line) {
  const field at = marks_beside(beside);
  if (!at) return;
  std::vector<typed_mark> marks;
  auto next = kept.begin();
  for (typed_mark& m : marks_on(at, line)) {
    const field cell = cell_of_kept(m);
    if (cell) {
      if (next == kept.end() || cell != next->at || m.text != std::to_string(next->figure)) continue;
      m.home = std::to_string(next++->quantity);
    }
    marks.push_back(m);
  }
  for (; next != kept.end(); ++next) {
    typed_mark& m = marks.emplace_back(told_sign + label_of(next->at), "");
    m.text = std::to_string(next->figure);
    m.home = std::to_string(next->quantity);
  }
  put_marks(at, marks, line);
}

void forget_usual(field f, int line) {
  const field at = marks_beside(f);
  if (at.empty(line)) return;
  std::vector<typed_mark> marks = marks_in(at.text(line));
  std::erase_if(marks, [usual = label_of_usual(f)](const typed_mark& m) { return m.label == usual; });
  put_marks(at, marks, line);
}

void keep_usual(field f, int line) {
  const field at = marks_beside(f);
  const char* const before = current_pws()->before_text;
  if (!at || !*before || was_typed(f, line)) return;
  forget_usual(f, line);
  std::vector<typed_mark> marks = marks_in(at.text(line));
  marks.emplace_back(label_of_usual(f), before);
  put_marks(at, marks, line);
}

bool is_usual(field f, int line) {
  const std::vector<typed_mark> marks = marks_in(marks_beside(f).text(line));
  const auto usual = std::ranges::find(marks, label_of_usual(f), &typed_mark::label);
  return usual != marks.end() && usual->text == f.text(line);
}

bool put_usual_back(field f, int line) {
  const std::vector<typed_mark> marks = marks_in(marks_beside(f).text(line));
  const auto usual = std::ranges::find(marks, label_of_usual(f), &typed_mark::label);
  if (usual == marks.end()) return false;
  f.put(usual->text, line);
  return true;
}

void change_kept(field f, int line, const std::function<std::string(const std::string&)>& changed) {
  const field at = marks_beside(f);
  std::vector<typed_mark> marks = marks_in(at.text(line));
  for (typed_mark& m : marks)
    if (m.label == label_of_usual(f) || m.label == label_given_up(f)) m.text = changed(m.text);
  put_marks(at, marks, line);
}

bool goes_with_wrong(const document_block& b, field name, mlDMA owner) {
  return !b.doc_address && !is_typed(name) && name.link() == owner;
}

conversion::~conversion() {
  if (was_typed) renew_mark(at, line);
}

std::vector<field> typed_beside(field f, int line) {
  std::vector<field> all;
  for (const typed_mark& m : marks_on(marks_beside(f), line))
    if (const field typed = labelled(m.label.c_str()); is_typed(typed, line)) all.push_back(typed);
  return all;
}

void note_typed_cell(bool is_filed) {
  const PWS* const task = current_pws();
  if (!was_edited()) return;
  const field typed = prompt_field(task->input_prompt);
  const int line = std::max<int>(task->input_line, 1);
  if (!is_being_emptied(typed, line))
    mark_typed(typed, line);
  else if (is_filed)
    put_mark(typed, {emptied_label(typed), ""}, line);
  else
    forget_typed(typed, line);
  const bool is_set_aside = *task->edit_text && typed.empty(line);  // what he has typed just now
  if (!is_set_aside) forget_given_up(typed, line);
}

void note_copying(field item, int line) {
  const field at = marks_beside(item);
  if (at.empty(line)) return;
  typed_mark copied(copied_sign + label_of(item), "");
  std::vector<typed_mark> marks = marks_in(at.text(line));
  if (!marks.empty() && marks.back().label == copied.label) return;  // that one holds for this copy, too
  amount last = 0;
  for (int n = at.lines(); n; --n)
    for (const typed_mark& m : marks_in(at.text(n)))
      if (m.label == copied.label) last = std::max(last, text_to_int64(m.text.c_str()));
  copied.text = std::to_string(last + 1);
  marks.push_back(copied);
  put_marks(at, marks, line);
}

void drop_former_marks() { note_anew(false); }
void renew_marks() { note_anew(true); }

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

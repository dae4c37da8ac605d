// The prompts that name data: their lists of files and fields, and the check of what was typed.
#include <array>
#include <cstring>
#include <utility>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "designer.h"
#include "keyin/keyin.h"
#include "reportgen/generator.h"
#include "reportgen/references.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "scriptcomp/scriptcomp.h"
#include "slotio/items.h"
#include "textops/textops.h"

using namespace report_field;

// Lists ----------------------------------------------------------------------------------------------------

// The area whose set-up right a user needs to see a file's data; 0: everybody does.
static std::uint32_t area_of_file(const std::string& file) {
  static constexpr struct {
    const char* file;
    std::uint32_t area;
  } areas[] = {{"AP", 2},           {"AR", 4},        {"BUDGET", 1},      {"CD", 2}, {"CR", 4},
               {"EE", 64},          {"EMP", 16},      {"JN", 1},          {"GL", 1}, {"INVENTORY", 8},
               {"INVENTORYAUX", 8}, {"VB", 2},        {"PY", 16},         {"BQ", 2}, {"NV", 4},
               {"KO", 4},           {"TAXTABLE", 16}, {"TIMETICKET", 16}, {"TJ", 1}};
  for (const auto& a : areas)
    if (file == a.file) return a.area;
  return 0;
}

bool may_read(const std::string& file) {
  const flag_scope quiet(current_pws(), flag::quiet);  // a refusal isn't told: the file isn't listed
  if (file == "NAME")
    return user_has_right(area::purchases, 0, may::setup) || user_has_right(area::sales, 0, may::setup);
  const std::uint32_t needed = area_of_file(file);
  return !needed || user_has_right(needed, 0, may::setup);
}

// What the user picked last stands first, so that the list opens on it.
template <class Row>
static std::size_t choose(pick_list& list, const std::vector<Row>& rows,
                          const std::function<void(const Row&)>& put) {
  for (std::size_t n = 0; n < rows.size() && !(list.state & pick_state::stopped); ++n) {
    put(rows[n]);
    list.row_value = n + 1;
    picklist_show(&list);
  }
  const std::uint64_t chosen = picklist_choose(&list);
  print_end_hook();
  return chosen;
}

static std::string choose_file(designer_state& s) {
  using namespace pick_format;
  std::vector<std::string> files = s.lookup.files();
  std::erase_if(files, [](const std::string& file) { return !may_read(file); });
  std::ranges::stable_partition(files, [&](const std::string& file) { return file == s.chosen_file; });
  pick_list list{.column_count = 2,
                 .titles = {"Filename", "What it holds"},
                 .widths = {150, 400},
                 .formats = {visible | left, visible | left}};
  const std::size_t chosen = choose<std::string>(list, files, [&](const std::string& file) {
    static thread_local std::string description;
    description = s.lookup.description_of(file);
    list.texts[0] = file.c_str();
    list.texts[1] = description.c_str();
  });
  return chosen ? files[chosen - 1] : "";
}

static const data_entry* choose_field(designer_state& s, const std::string& file) {
  using namespace pick_format;
  std::vector<const data_entry*> fields = s.lookup.fields_of(file);
  std::ranges::stable_partition(fields, [&](const data_entry* e) { return e->field == s.chosen_field; });
  pick_list list{.column_count = 4,
                 .titles = {"Field", "File", "Type", "Description"},
                 .widths = {190, 100, 110, 340},
                 .formats = {visible | left, visible | left, visible | left, visible | left}};
  const std::size_t chosen = choose<const data_entry*>(list, fields, [&](const data_entry* e) {
    list.texts[0] = e->field.c_str();
    list.texts[1] = e->file.c_str();
    list.texts[2] = data_type_name(e->type);
    list.texts[3] = e->description.c_str();
  });
  return chosen ? fields[chosen - 1] : nullptr;
}

// A relation leads on to the file behind it: what is wanted is one of that one's fields.
static std::string choose_data(designer_state& s) {
  std::string file = choose_file(s), words;
  const data_entry* e = nullptr;
  for (constexpr int deepest = 4; !file.empty() && std::ranges::count(words, '>') < deepest;) {
    const data_entry* chosen = choose_field(s, file);
    if (!chosen) break;
    e = chosen;
    words += (words.empty() ? "" : "->") + e->field + " OF " + e->file;
    if (e->type != data_type::relation || e->paths.empty()) break;
    const std::string& path = e->paths.front();
    file = data_lookup::plain(path.substr(path.rfind(" OF ") + 4));
    if (!may_read(file)) break;
  }
  if (!e) return "";
  s.chosen_file = words.substr(words.find(" OF ") + 4);
  s.chosen_file = s.chosen_file.substr(0, s.chosen_file.find("->"));
  s.chosen_field = words.substr(0, words.find(" OF "));
  return words;
}

static data_words words_here(const designer_state& s) {
  const std::string given = data_lookup::plain(screen_text(select_file)),
                    found = data_lookup::plain(screen_text(auto_select));
  return {s.lookup, s.database, given.empty() ? found : given, !given.empty()};
}

// Proposals ------------------------------------------------------------------------------------------------

struct data_prompt {
  int data, mask, title, justify;
};

// SHIPPED OF NV * UNIT PRICE OF NV is neither what was shipped nor a price.
static bool multiplies_data(const std::string& text) {
  const std::size_t times = find_outside(text, "*"), first = text.find(" OF ");
  const bool has_other_signs = std::ranges::any_of(
      std::array{"/", "+", " - "}, [&](const char* sign) { return find_outside(text, sign) != text.npos; });
  return times != text.npos && first < times && text.find(" OF ", times) != text.npos && !has_other_signs;
}

// A quotient has fractions, and so has what is multiplied by 0.5.
static std::string reckoned_shape(const std::string& text, bool of_totals) {
  const bool has_fractions = find_outside(text, "/") != text.npos || find_outside(text, ".") != text.npos;
  const std::string shape =
      shape_of_product(words_here(state()), definition_on_screen(), text, of_totals || has_fractions);
  const std::size_t point = shape.find('^');
  const std::size_t decimals = point == shape.npos ? 0 : shape.size() - point - 1;
  // Hours times rate are an amount of money. So is stock times cost, with eight decimals.
  const bool is_worth = decimals > 4 || (decimals > 2 && multiplies_data(in_capitals(text)));
  return is_worth && text.find('/') == text.npos ? "#,###,###^##" : shape;
}

// CITY OF NAME + ", " + STATE OF NAME is longer than a city.
static bool is_made_text(const translated& t) {
  return !t.type && !t.mask.empty() && type_of(state().database, t.text) == a_text;
}

// Of a date's month, stodt(DATE OF NV)[1;2], a date's mask would show nothing.
static bool is_part_of_date(const translated& t) { return t.mask.starts_with("' /") && is_made_text(t); }

// The quarter of a date, (stodt(DATE OF NV)[1;2] + 2) / 3, isn't a day either.
static bool is_reckoned_from_date(const translated& t) {
  return t.mask.starts_with("' /") && find_outside(t.text, "stodt(") != t.text.npos;
}

static std::string proposed_mask(const translated& t, const std::string& text) {
  constexpr const char *a_date = "' /  /   '", *any_text = "~";
  const std::string words = in_capitals(text);
  if (const std::string shape = reckoned_shape(text, false); !shape.empty()) return shape;
  if (is_made_text(t)) return any_text;
  if (is_reckoned_from_date(t)) return "####";
  if (!t.mask.empty()) return t.mask;
  if (text.starts_with('"')) return any_text;
  if (text.find_first_not_of("0123456789") == std::string::npos) return "#,###";  // 1 counts the records
  if (words.ends_with(" OF SCREEN")) {
    const int prompt = std::max(std::atoi(words.c_str()), 1);
    return shape_of_asked(screen_text(field_mask, prompt));
  }
  if (words.find("DATE") != std::string::npos) return a_date;
  const std::string of_totals = shape_of_data(words_here(state()), definition_on_screen(), text);
  return of_totals.empty() ? "#,###,###.##" : of_totals;
}

// (TODAY OF SYSTEM - DATE OF NV > 30) * TOTAL OF NV is headed like the total: what is compared only chooses.
static std::string proposed_title(const data_words& words, const std::string& text, const translated& whole) {
  const std::string shown = without_comparisons(text);
  if (multiplies_data(in_capitals(shown))) return "Value";
  data_words quiet = words;
  const std::string title = shown == text ? "" : translate(quiet, shown).title;
  return title.empty() ? whole.title : title;
}

// What goes with a field is proposed where nothing stands yet, or only what went with the field before.
// "IF VOIDED OF NV = 0 DATA = TOTAL OF NV" shows a total.
static void propose_looks(int prompt, int line, const std::string& text) {
  constexpr data_prompt prompts[] = {
      {head_data, head_mask, 0, 0}, {data, mask, heading, justify}, {item_data, item_mask, 0, item_justify}};
  const std::string text_before = trimmed(current_pws()->before_text);
  const auto shown_value = [](const std::string& told) {
    const std::string assigned = assigned_text(told);
    return assigned.empty() ? told : assigned;
  };
  const std::string value = shown_value(text), value_before = shown_value(text_before);
  data_words words = words_here(state());
  const translated t = translate(words, value);
  const translated before = text_before.empty() ? translated() : translate(words, value_before);
  for (const data_prompt& p : prompts) {
    if (p.data != prompt) continue;
    const auto is_free = [&](int field, const std::string& proposed) {
      const std::string shown = screen_text(field, line);
      return shown.empty() || (!text_before.empty() && text_before != text && shown == proposed);
    };
    const std::string shape = text.empty() ? "" : proposed_mask(t, value);
    const bool is_new = is_free(p.mask, proposed_mask(before, value_before));
    if (is_new) put_screen_text(p.mask, line, shape);
    if (p.title && is_free(p.title, proposed_title(words, value_before, before)))
      put_screen_text(p.title, line, proposed_title(words, value, t));
    const bool is_figure = shape.find("^") != std::string::npos || shape.find(".#") != std::string::npos ||
                           shape.starts_with("#,###");
    const std::string side = is_figure ? "R" : "";
    if (!is_new) continue;
    if (p.justify && is_free(p.justify, "R")) put_screen_text(p.justify, line, side);
    if (p.title && is_free(heading_justify, "R")) put_screen_text(heading_justify, line, side);
  }
}

static int end_of_item(int at, const std::string& shape) {
  constexpr int gap = 2;
  const int room = shape.ends_with('~') ? room_of_a_text - 1 : 0;  // "Order ~"
  return at + printed_length(as_markup(shape)) + room + gap;
}

// Behind the columns above it. One that is inserted takes the place of the next, which may begin a little
// earlier.
static void propose_column(int line) {
  if (!screen_text(column, line).empty()) return;
  int last = 0, next = 1;
  for (int n = 1; n <= occ_count(0, column); ++n) {
    const int at = std::atoi(screen_text(column, n).c_str());
    if (n < line && at > 0) {
      last = std::max(last, at);
      next = std::max(next, end_of_item(at, screen_text(mask, n)));
    }
    if (n > line && at > last) next = std::min(next, at);
  }
  put_screen_text(column, line, std::to_string(next));
}

// Below which column a subtotal prints an item. A sum has more digits than that, and so begins further left:
// what counts is where it ends.
static int place_of_item(const subtotal_page& page, int n) {
  const int at = page.number(item_column, n);
  const bool is_figure = at > 0 && page.begins(item_justify, 'R', n);
  return is_figure ? at + printed_length(as_markup(page.text(item_mask, n))) - 1 : at;
}

// All that begins at `from` or behind it, but for the column of `except`, with what subtotals print below.
static void move_columns(report_definition& d, int from, int by, int except) {
  const auto move = [by](report_fields& in, int field, int n) {
    in.put(field, n, std::to_string(in.number(field, n) + by));
  };
  for (int n = 1; n <= d.lines(column); ++n)
    if (n != except && d.number(column, n) >= from) move(d, column, n);
  for (subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_column); ++n)
      if (place_of_item(page, n) >= from) move(page, item_column, n);
}

// A column that was inserted, or has other data now, moves those behind it.
static void make_room(int line) {
  report_definition d = definition_on_screen();
  const int from = d.number(column, line), end = end_of_item(from, d.text(mask, line));
  int next = end;
  for (int n = 1; n <= d.lines(column); ++n)
    if (const int at = d.number(column, n); n != line && at >= from) next = std::min(next, at);
  if (next == end) return;
  move_columns(d, next, end - next, line);
  show_definition(d);
}

// The body's column whose total, or whose data, a subtotal prints; 0: none. SALES / COUNT looks like SALES.
static int column_of_item(const std::string& words) {
  const data_words known = words_here(state());  // of whole fields: POSTAL CODE OF NAME isn't CODE OF NAME
  const auto marked = [&](const std::string& text) { return in_capitals(mark_references(known, text)); };
  int found = 0;
  std::size_t first = std::string::npos;
  for (int n = 1; n <= std::max(occ_count(0, total), occ_count(0, data)); ++n) {
    const std::string name = trimmed(screen_text(total, n)), of_column = trimmed(screen_text(data, n));
    std::size_t at = std::string::npos;
    if (!name.empty() && names_variable(words, name))
      at = words.find(name);
    else if (!of_column.empty())
      at = marked(words).find(marked(of_column));
    if (at >= first) continue;
    first = at;
    found = n;
  }
  return found;
}

// One that is about to be deleted takes its room along, unless a subtotal prints more there than its total.
int close_up() {
  const PWS* const task = current_pws();
  const int line = task->curline;
  if (task->curprompt < column || task->curprompt > heading_justify) return 0;
  report_definition d = definition_on_screen();
  const int from = d.number(column, line);
  int next = 0;
  for (int n = 1; n <= d.lines(column); ++n)
    if (const int at = d.number(column, n); n != line && at >= from && (!next || at < next)) next = at;
  if (!from || !next) return 0;
  for (const subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_column); ++n) {
      const int at = place_of_item(page, n);
      const bool goes_too = !d.text(total, line).empty() &&
                            names_variable(page.text(item_data, n), trimmed(d.text(total, line)));
      if (at >= from && at < next && !goes_too) return 0;
    }
  move_columns(d, next, from - next, line);
  show_definition(d);
  return 0;
}

// A column that looks otherwise now has totals that do so, too. One with a look of its own ends below it.
static void renew_totals(int line, const std::string& mask_before, const std::string& side_before) {
  if (mask_before.empty()) return;
  report_definition d = definition_on_screen();
  const std::string shape = d.text(mask, line), side = d.text(justify, line);
  const int width_before = printed_length(as_markup(mask_before)),
            wider = printed_length(as_markup(shape)) - width_before,
            end_before = d.number(column, line) + width_before - 1;
  const auto ends_alike = [&](const subtotal_page& page, int n) {
    return side == "R" && page.begins(item_justify, 'R', n) && place_of_item(page, n) == end_before;
  };
  bool any = false;
  for (subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_data); ++n) {
      const bool looks_alike = page.text(item_mask, n) == mask_before;
      if (!looks_alike && !ends_alike(page, n)) continue;
      if (column_of_item(trimmed(page.text(item_data, n))) != line) continue;
      any = true;
      if (looks_alike) {
        page.put(item_mask, n, shape);
        if (page.text(item_justify, n) == side_before) page.put(item_justify, n, side);
      } else {
        page.put(item_column, n, std::to_string(page.number(item_column, n) + wider));
      }
    }
  if (any) show_definition(d);
}

// Two items can't stand at the same place of a line.
static bool is_taken(int line, const std::string& at) {
  for (int n = 1; n <= occ_count(0, item_data); ++n)
    if (n != line && screen_text(item_row, n) == screen_text(item_row, line) &&
        screen_text(item_column, n) == at)
      return true;
  return false;
}

// What subtotals add to a further total looks like their own: the first such item gives its looks.
static void propose_as_added(int line) {
  const std::string words = screen_text(item_data, line);
  for (const subtotal_page& other : definition_on_screen().pages)
    for (int n = 1; n <= other.lines(item_total); ++n) {
      const std::string name = trimmed(other.text(item_total, n));
      if (!is_program_name(name) || !names_variable(words, name)) continue;
      for (const int field : {item_mask, item_justify})
        if (screen_text(field, line).empty()) put_screen_text(field, line, other.text(field, n));
      if (!is_taken(line, other.text(item_column, n)) && screen_text(item_column, line).empty())
        put_screen_text(item_column, line, other.text(item_column, n));
      return;
    }
}

// In a column a long text goes on below. In a line of a subtotal it would be cut, even where nothing stands
// beside it: there it has all the room up to the next item.
static constexpr const char* whole_text = "~";
static bool is_text_of_column(const std::string& shape) { return shape.starts_with("/-"); }

static void print_whole_text(int line) {
  if (is_text_of_column(screen_text(item_mask, line))) put_screen_text(item_mask, line, whole_text);
}

static std::string usual_shape_of_item(int line) {
  const std::string shape = screen_text(item_mask, line);
  data_words words = words_here(state());
  const std::string in_column =
      shape == whole_text ? translate(words, screen_text(item_data, line)).mask : "";
  return is_text_of_column(in_column) ? in_column : shape;
}

// A total stands under its column, and looks like it: also when another one stood there first.
static void propose_item(int line) {
  const PWS* const task = current_pws();
  const int of = column_of_item(screen_text(item_data, line));
  const int above = std::max(line - 1, 1);
  const std::string before = task->curprompt == item_data ? trimmed(task->before_text) : "";
  const int of_before = before.empty() ? 0 : column_of_item(before);
  const auto follow = [&](int field, int of_column) {
    const std::string shown = screen_text(field, line);
    const bool followed = of_before && shown == screen_text(of_column, of_before);
    if (of && (shown.empty() || followed)) put_screen_text(field, line, screen_text(of_column, of));
  };
  if (screen_text(item_row, line).empty())
    put_screen_text(item_row, line,
                    screen_text(item_row, above).empty() ? "1" : screen_text(item_row, above));
  if (screen_text(item_mask, line).empty() || of_before) follow(item_justify, justify);
  std::string shape = reckoned_shape(screen_text(item_data, line), true);
  data_words words = words_here(state());
  if (is_part_of_date(translate(words, screen_text(item_data, line)))) shape = "~";
  if (!shape.empty() && screen_text(item_mask, line).empty()) put_screen_text(item_mask, line, shape);
  follow(item_mask, mask);
  if (of && !is_taken(line, screen_text(column, of))) follow(item_column, column);
  if (!of) propose_as_added(line);
  if (!screen_text(item_column, line).empty()) return;
  int behind_others = 1;
  for (int n = 1; n <= occ_count(0, item_column); ++n)
    if (const int at = std::atoi(screen_text(item_column, n).c_str());
        at > 0 && screen_text(item_row, n) == screen_text(item_row, line))
      behind_others = std::max(behind_others, end_of_item(at, usual_shape_of_item(n)));
  put_screen_text(item_column, line, std::to_string(behind_others));
}

// "Germination ###^##%" on a tag, or "Your balance is" in a letter, stands under no column: its words begin
// where those of the other lines do.
static void begin_with_words(int line) {
  const std::string shape = screen_text(item_mask, line);
  const bool has_words = !shape.empty() && std::isalpha(shape[0] & 0xFF);
  if (!has_words || screen_text(item_justify, line) != "R") return;
  constexpr int near = 2;  // a sum begins a little left of its column
  const int of = column_of_item(screen_text(item_data, line)),
            away = std::atoi(screen_text(item_column, line).c_str()) -
                   (of ? std::atoi(screen_text(column, of).c_str()) : 0);
  if (!of || std::abs(away) > near) put_screen_text(item_justify, line, "");
}

int chk_row_col() {
  const PWS* const task = current_pws();
  const int prompt = task->curprompt, line = std::max<int>(task->curline, 1);
  if (prompt == mask) {
    const std::string shape = screen_text(mask, line);
    if (!shape.empty()) propose_column(line);  // also of words alone, or of a place to write in
    const std::string before = trimmed(task->before_text);
    if (shape.size() > before.size()) make_room(line);
    if (shape != before) renew_totals(line, before, screen_text(justify, line));
    return 0;
  }
  if (prompt == item_data || prompt == item_mask) {
    if (!screen_text(prompt, line).empty()) propose_item(line);
    if (prompt == item_mask) begin_with_words(line);
    return 0;
  }
  if (screen_text(head_data, line).empty() && screen_text(head_mask, line).empty()) return 0;
  // Below the others, where it would cover one.
  int lowest = 0;
  for (int n = 1; n <= occ_count(0, head_row); ++n)
    if (n != line) lowest = std::max(lowest, std::atoi(screen_text(head_row, n).c_str()));
  const bool has_column = !screen_text(head_column, line).empty();
  if (screen_text(head_row, line).empty())
    put_screen_text(head_row, line, std::to_string(has_column ? 1 : lowest + 1));
  if (!has_column) put_screen_text(head_column, line, "1");
  return 0;
}

static void propose_place(int prompt, int line) {
  if (prompt == data) propose_column(line);
  if (prompt == item_data || prompt == head_data) chk_row_col();
}

// A subtotal comes when its data changes, and prints what the group that has ended had. Both are asked with a
// function, which is proposed for a field that was just chosen.
static std::string with_function(int prompt, const std::string& words) {
  const std::uint32_t controls = flags_from_text(screen_text(report_field::controls).c_str());
  if (prompt == break_data) return "CHANGED(" + words + ")";
  constexpr std::uint32_t other_pages =
      page_control::footer | page_control::finish | page_control::group_heading;
  return prompt == item_data && !(controls & other_pages) ? "OLD(" + words + ")" : words;
}

// Checking -------------------------------------------------------------------------------------------------

static bool is_printed(int prompt) { return prompt == head_data || prompt == data || prompt == item_data; }

static bool is_words(const std::string& text) {
  return text.find(' ') != std::string::npos &&
         std::ranges::all_of(text, [](char c) { return std::isalpha(c & 0xFF) || c == ' '; });
}

// "Sum of all customers" is a caption: no file is called that.
static bool is_caption(const designer_state& s, int prompt, const std::string& text) {
  const std::size_t of = in_capitals(text).rfind(" OF ");
  return (prompt == head_data || prompt == item_data) && of != text.npos && is_words(text) &&
         !s.lookup.has_file(text.substr(of + 4)) && in_capitals(text.substr(of + 4)) != "SCREEN";
}

// "12/31/2026" would be a division, and BAKER the name of a variable. Several words are meant as they stand.
static std::string as_value(const designer_state& s, int prompt, const std::string& text,
                            const std::string& made) {
  if (is_printed(prompt) && is_words(text) && made == text && !is_statement(text) &&
      !script_compile(s.database, text.c_str()))
    return quoted(text);
  if (prompt != filter_target && prompt != target_data && prompt != from_data && prompt != to_data &&
      prompt != default_data)
    return text;
  const bool is_date = text.size() >= 6 && text.find('/') != std::string::npos &&
                       text.find_first_not_of("0123456789/") == std::string::npos;
  const bool ends_range = prompt == from_data || prompt == to_data,
             is_code = ends_range && text.size() > 1 && text[0] == '0' &&  // "0017" is no number
                       text.find_first_not_of("0123456789") == std::string::npos;
  const bool is_plain = text.find_first_of("\"$()") == std::string::npos;
  if (is_date || is_code || (is_plain && made == text && !script_compile(s.database, text.c_str())))
    return quoted(text);
  return text;
}

// The data that a value is compared with, and the value; 0: it is neither.
static int compared_data(int prompt) {
  return prompt == filter_target ? filter_data : prompt == target_data ? break_data : 0;
}
static int compared_value(int prompt) {
  return prompt == filter_data ? filter_target : prompt == break_data ? target_data : 0;
}

// Whoever tells a value alone wants the records that have it.
static void propose_operator(int prompt, int line) {
  const int sign = prompt == filter_target ? filter_operator : prompt == target_data ? break_operator : 0;
  if (sign && screen_text(sign, line).empty()) put_screen_text(sign, line, "=");
}

// A record is compared by its name, unless it's only asked whether there is one.
static std::string as_compared(const std::string& words, const std::string& value) {
  return value.empty() || value == "0" ? words : with_field_behind(state().lookup, words);
}

// What the records are ordered by, and lie from one value to another of. Null: their usual order.
static const data_entry* ordered_by(const designer_state& s) {
  const named_index told = index_of_text(screen_text(select_index));
  return s.lookup.find(told.file.empty() ? words_here(s).select_file : told.file, told.index);
}

// 1,000 beside amounts is 1000.00, and 12312026 beside dates is 12/31/2026.
static std::string with_decimals(int prompt, int line, const std::string& text) {
  const data_entry* const by = prompt == from_data || prompt == to_data ? ordered_by(state()) : nullptr;
  if (by && by->mask.starts_with("' /")) return amount_as_typed(text, by->mask);
  if (!compared_data(prompt) || text.find_first_of("0123456789") == std::string::npos) return text;
  const std::string compared = screen_text(compared_data(prompt), line);
  return amount_as_typed(text, shape_of_typed(words_here(state()), definition_on_screen(), compared));
}

// An index by account has the accounts' records, not their numbers: "1010" means find_gl("1010"). Their order
// is none that a user knows, so there is nothing from one account to another.
static std::string record_finder(const designer_state& s) {
  constexpr struct {
    const char *file, *function;
  } finders[] = {{"GL", "find_gl"}, {"INVENTORY", "find_inv"}, {"NAME", "find_name"}, {"EMP", "find_emp"}};
  const data_entry* const by = ordered_by(s);
  std::string file = by ? "" : index_of_text(screen_text(select_index)).index;
  if (by && by->type == data_type::relation && !by->paths.empty())
    file = data_lookup::plain(by->paths.front().substr(by->paths.front().rfind(" OF ") + 4));
  for (const auto& f : finders)
    if (file == f.file) return f.function;
  return "";
}

static std::string as_record(const designer_state& s, int prompt, const std::string& text) {
  const std::string finder = prompt == from_data || prompt == to_data ? record_finder(s) : "";
  const bool is_literal = text.size() > 2 && text.starts_with('"') && text.ends_with('"');
  const std::string code = is_literal ? text.substr(1, text.size() - 2) : text;
  if (finder.empty() || code.find_first_of("\"$()") != code.npos) return text;
  const bool is_asked = in_capitals(code).ends_with(" OF SCREEN");
  const std::string record = finder + "(" + (is_asked ? code : quoted(code)) + ")";
  if (prompt == from_data) put_screen_text(to_data, 1, record);
  return record;
}

// Sums shall be those of the books, and quotations are no orders. Whoever wants to see the others takes the
// line out again.
static void propose_filter(const std::vector<std::string>& files) {
  designer_state& s = state();
  if (s.loaded || s.leaves_out_voided || occ_count(0, filter_data)) return;
  const auto file = std::ranges::find_if(files, [&](auto& name) { return s.lookup.find(name, "VOIDED"); });
  if (file == files.end()) return;
  int line = 0;
  for (const char* left_out : {"VOIDED", "UNPOSTED", "QUOTED"}) {
    if (!s.lookup.find(*file, left_out)) continue;
    put_screen_text(filter_data, ++line, left_out + (" OF " + *file));
    put_screen_text(filter_operator, line, "=");
    put_screen_text(filter_target, line, "0");
  }
  s.leaves_out_voided = true;
}

// Who asks for one item wants to see its lines, and not all that was sold with it: those have what the report
// is sorted by. Without that line it shows whole documents.
static void propose_lines(int line) {
  const designer_state& s = state();
  report_definition d = definition_on_screen();
  if (d.begins(filter_operator, '#', line)) return;
  resolve_definition(d, s.lookup, s.database);
  const auto has_lines = [&](int field) { return std::ranges::any_of(d.items[field], holds_lines); };
  const bool asks_for_lines = holds_lines(d.text(filter_translation, line)) && has_lines(translation);
  if (!asks_for_lines || has_lines(sort_translation)) return;
  if (d.is_empty(sort_data) && s.lookup.find(d.text(auto_select), "NUMBER"))
    put_screen_text(sort_data, 1, "NUMBER OF " + d.text(auto_select));
  put_screen_text(sort_data, occ_count(0, sort_data) + 1, d.text(filter_data, line));
}

// Unsorted, a customer would have a subtotal behind each of his invoices. Months come in the order of their
// days, and the groups of a further subtotal within those of the one before.
static void propose_order(const data_words& words, const std::string& group) {
  const std::vector<std::string> named = references_in(mark_references(words, group));
  if (named.empty() || compares(group)) return;
  const std::string by = with_field_behind(state().lookup, named[0].substr(1, named[0].size() - 2));
  const report_definition d = definition_on_screen();
  if (!std::ranges::count(d.items[sort_data], by)) put_screen_text(sort_data, d.lines(sort_data) + 1, by);
}

// As it was typed, with what goes without saying: the file of a field, decimals, quotes around a caption.
static std::string as_meant(const designer_state& s, int prompt, int line, std::string text) {
  const bool asks_for_change = prompt == break_data && text.ends_with(')');
  if (is_printed(prompt) || prompt == sort_data || asks_for_change)
    text = with_field_behind(s.lookup, text);
  else if (const int value = compared_value(prompt))
    text = as_compared(text, screen_text(value, line));
  else
    text = with_decimals(prompt, line, text);
  return as_record(s, prompt, is_caption(s, prompt, text) ? quoted(text) : text);
}

// Another file may reach all that the selected one doesn't.
static void select_file_for(data_words& words, const std::string& text, translated& t) {
  if (words.unresolved && words.select_file.empty()) words.unresolved = 0;  // saving looks for the file
  if (!words.unresolved || !screen_text(select_file).empty()) return;
  const designer_state& s = state();
  report_definition d = definition_on_screen();
  const std::vector<std::string> told = resolve_definition(d, s.lookup, s.database);
  put_screen_text(auto_select, 1, d.text(auto_select));
  if (!told.empty()) words.messages.push_back(told.back());
  t = translate(words, text);
}

// "SUM(" becomes "(".
static void drop_function_names(std::string& names) {
  const auto is_letter = [](char c) { return std::isalnum(c & 0xFF) || c == '_'; };
  for (std::size_t at = 0; (at = names.find('(', at)) != names.npos; ++at)
    while (at && is_letter(names[at - 1])) names.erase(--at, 1);
}

// Of data, totals, numbers and functions alone: that can be tried as it stands. Only a report with code of
// its own may have functions that nobody knows yet.
static bool is_formula(const data_words& words, const std::string& text) {
  const report_definition d = definition_on_screen();
  std::string names = in_capitals(mark_references(words, text));
  for (std::size_t at; (at = names.find_first_of("$\"")) != names.npos;)
    names.erase(at, std::max(script_match_pair(names.c_str() + at), 1));
  for (const std::string& total : names_of_totals(d)) names = with_variable(names, total, "1");
  if (d.is_empty(code)) drop_function_names(names);
  return words.declarations.empty() &&
         std::ranges::none_of(names, [](char c) { return std::isalpha(c & 0xFF); });
}

// "Sum " + SALES would count as a figure, and "1001" + "/" + DATE OF NV as another one.
static bool joins_words_and_figure(const data_words& words, const std::string& text, const translated& t) {
  const std::vector<std::string> parts = parts_of(mark_references(words, text), "+");
  const auto is_words = [](const std::string& part) {
    return trimmed(part.starts_with('+') ? part.substr(1) : part).starts_with('"');
  };
  return parts.size() > 1 && std::ranges::any_of(parts, is_words) && !is_statement(t.text) &&
         type_of(state().database, t.text) != a_text;
}

static void find_faults(data_words& words, int prompt, int line, const std::string& text,
                        const translated& t) {
  const designer_state& s = state();
  if (words.messages.empty() && is_formula(words, text) && !script_compile(s.database, t.text.c_str()))
    words.messages.push_back("This can't be reckoned: " + text +
                             (text.ends_with('%') ? ". Write 10 / 100 for 10%." : ""));
  if (words.messages.empty() && joins_words_and_figure(words, text, t))
    words.messages.push_back(
        "Words and figures or dates don't join.\xFEPut the words into {Printed as}: Sum #,###^##.");
  if (std::string fault = fault_of_compared_days(words, text); !fault.empty())
    words.messages.push_back(std::move(fault));
  if (const int with = compared_data(prompt)) {
    put_screen_text(with, line, as_compared(screen_text(with, line), text));
    const report_definition d = definition_on_screen();
    if (std::string fault = value_fault(text, shape_of_typed(words, d, screen_text(with, line)));
        !fault.empty())
      words.messages.push_back(std::move(fault));
  }
  const std::string finder = prompt == to_data ? record_finder(s) : "";
  if (!finder.empty() && text.starts_with(finder) && text != screen_text(from_data))
    words.messages.push_back("This index takes one record at a time: the same from and to.");
  const bool is_total = std::ranges::count(words.totals, in_capitals(text)) != 0;
  const bool is_unknown =
      is_program_name(text) && t.text == text && !is_total && !script_compile(s.database, text.c_str());
  if (is_unknown) words.messages.push_back(text + " is neither a field nor a total. F5 lists the fields.");
}

static void propose_for(const data_words& words, int prompt, int line, const std::string& text) {
  const std::string before = screen_text(column, line).empty() ? "" : screen_text(mask, line),
                    side_before = screen_text(justify, line);
  propose_place(prompt, line);
  propose_looks(prompt, line, text);
  if (prompt == data && screen_text(mask, line) != before) {
    make_room(line);
    renew_totals(line, before, side_before);
  }
  if (prompt == data) propose_filter(words.files);
  const bool is_new = !*current_pws()->before_text;  // what is changed keeps the order that its user knows
  if (is_new && prompt == item_data) print_whole_text(line);
  if (is_new && prompt == filter_target) propose_lines(line);
  if (is_new && prompt == break_data) propose_order(words, text);
  if (const int value = compared_value(prompt))
    put_screen_text(value, line, with_decimals(value, line, screen_text(value, line)));
}

// What nobody knows has no looks: they would stay when it's mended.
static void check_data(int prompt, int line) {
  const designer_state& s = state();
  std::string text = trimmed(screen_text(prompt, line));
  if (prompt == head_data && is_title_bar(text)) {
    put_screen_text(head_data, line, title_bar);
    put_screen_text(head_mask, line, title_bar);
    return propose_place(prompt, line);
  }
  if (text.empty()) {
    put_screen_text(prompt + 1, line, "");
    return propose_looks(prompt, line, text);
  }
  if (rule_in(text).length) return propose_place(prompt, line);
  text = as_meant(s, prompt, line, text);
  declare_names(definition_on_screen(), s.database);  // another open designer has made its own known
  data_words words = words_here(s);
  know_totals(words, definition_on_screen());
  text = with_days_quoted(with_amounts_typed(words, text));
  const bool of_subtotal = prompt == item_data || prompt == break_data || prompt == target_data;
  if (of_subtotal) words.totals = names_of_totals(definition_on_screen());
  translated t = translate(words, text);
  if (const std::string value = as_value(s, prompt, text, t.text); value != text) {
    text = value;
    t = translate(words, text);
  }
  put_screen_text(prompt, line, text);
  select_file_for(words, text, t);
  find_faults(words, prompt, line, text, t);
  put_screen_text(prompt + 1, line, t.text);
  propose_operator(prompt, line);
  if (words.messages.empty())
    propose_for(words, prompt, line, text);
  else
    tell(with_backslashes(words.messages.front()), 16, 20);
}

static constexpr int data_prompts[] = {head_data,   data,          break_data,  target_data,
                                       item_data,   from_data,     to_data,     sort_data,
                                       filter_data, filter_target, default_data};

static bool names_data(int prompt) { return std::ranges::count(data_prompts, prompt) != 0; }

// Code belongs to a launch field or subtotal by the number of its section: with `first` 300, 302 is that of
// the second field.
void follow_code_sections(int first, const std::function<int(int)>& place_now) {
  constexpr int most = 99;
  for (int n = 1; n <= occ_count(0, code_section); ++n) {
    const int place = std::atoi(screen_text(code_section, n).c_str()) - first;
    if (place > 0 && place <= most)
      put_screen_text(code_section, n, std::to_string(first + place_now(place)));
  }
}

// A filter that asks for the customer goes on asking for him when the launch screen gets a field above his.
void follow_launch_fields(const std::function<int(int)>& place_now) {
  report_definition d = definition_on_screen();
  bool any = false;
  const auto follow = [&](report_fields& in, int field) {
    for (std::string& text : in.items[field]) {
      const std::string before = std::exchange(text, with_launch_fields_moved(text, place_now));
      any |= text != before;
    }
  };
  for (const int field : data_prompts) {
    follow(d, field);
    for (subtotal_page& page : d.pages) follow(page, field);
  }
  for (const int field : {prompt_code, code}) follow(d, field);
  if (any) show_definition(d);
  follow_code_sections(300, place_now);
}

// A "*" within "$...$" asks for the list, too, but for that of ACCOUNT(MULTI*2). -1: there is none.
static int star_in_reference(const std::string& text) {
  for (std::size_t star = text.find('*'); star != text.npos; star = text.find('*', star + 1)) {
    int signs = 0, open = 0;
    for (std::size_t at = star; at-- > 0 && open >= 0;) {
      open += (text[at] == ')' || text[at] == ']') - (text[at] == '(' || text[at] == '[');
      signs += !open && text[at] == '$';
    }
    if (signs % 2) return static_cast<int>(star);
  }
  return -1;
}

int doldol_res() {
  PWS* const task = current_pws();
  designer_state& s = state();
  const int prompt = task->curprompt, line = std::max<int>(task->curline, 1);
  if (!names_data(prompt)) return 0;
  std::string text = task->edit_text;
  const bool untouched = text == std::string(task->before_text);
  const int star = star_in_reference(text);
  if (task->last_key == key::f5 || star >= 0) {
    const std::size_t at =
        star >= 0 ? star : std::min<std::size_t>(std::max<int>(task->input.caret, 1) - 1, text.size());
    const std::string words = choose_data(s);
    if (words.empty()) return 0;
    if (star >= 0) text.erase(at, 1);
    if (star < 0 && untouched) text.clear();  // as a key would replace it
    text.insert(std::min(at, text.size()), text.empty() ? with_function(prompt, words) : words);
    occ_put_text2(0, prompt, line, text.c_str());
    text_copy_max(task->edit_text, text.c_str(), sizeof task->edit_text - 1);
    note_change();
  }
  check_data(prompt, line);
  return 0;
}

int resolve_index() {
  const designer_state& s = state();
  report_definition d = definition_on_screen();
  if (d.text(select_file).empty() && d.text(auto_select).empty())
    return 0;  // not known yet: saving asks again
  if (const std::string fault = index_fault(d, s.lookup, s.database); !fault.empty())
    tell(with_backslashes(fault));
  return 0;
}

// What shows or reckons with a total follows its new name. A field that is called like it stays.
static void rename_total(const std::string& from, const std::string& to) {
  report_definition d = definition_on_screen();
  data_words words = words_here(state());
  words.totals = names_of_totals(d);
  if (!is_program_name(from) || std::ranges::count(words.totals, in_capitals(from))) return;
  words.totals.push_back(in_capitals(from));
  bool any = false;
  const auto follow = [&](report_fields& in, int field) {
    for (int n = 1; n <= in.lines(field); ++n) {
      const std::string &text = in.text(field, n), marked = mark_references(words, text);
      std::string renamed = with_variable(marked, from, to);
      if (renamed == marked) continue;
      if (text.find('$') == text.npos) std::erase(renamed, '$');
      in.put(field, n, renamed);
      any = true;
    }
  };
  follow(d, data);
  for (subtotal_page& page : d.pages)
    for (const int field : {break_data, item_data}) follow(page, field);
  if (any) show_definition(d);
}

// Names and freeform code are tried as soon as they are typed.
int test_compil() {
  const PWS* const task = current_pws();
  const int prompt = task->curprompt, line = std::max<int>(task->curline, 1);
  const std::string text = trimmed(screen_text(prompt, line));
  if (text.empty()) return 0;
  const bool is_total = prompt == total || prompt == item_total;
  if (is_total && !is_program_name(text))
    tell("A total is called by one word: letters, digits and '_'.");
  else if (is_total && !script_compile(state().database, ("double " + text).c_str()))
    tell("No total can be called " + text + ": the program has another use for this word.");
  else if (is_total)
    rename_total(trimmed(task->before_text), text);
  if (prompt == variable_name || prompt == variable_type) {
    const std::string type = screen_text(variable_type, line), names = screen_text(variable_name, line);
    const script_trial told;
    if (!type.empty() && !names.empty()) script_compile(state().database, (type + " " + names).c_str());
  }
  return 0;
}

// What goes with data that was typed, and is proposed: how it looks, where it stands, by what the records are
// ordered, and which are left out.
#include <array>
#include <cstring>
#include "designer.h"
#include "reportgen/amounts.h"
#include "reportgen/generator.h"
#include "screen/screen.h"
#include "slotio/items.h"
#include "textops/textops.h"

using namespace report_field;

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
void propose_looks(int prompt, int line, const std::string& text) {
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
static void close_up_column(int line) {
  report_definition d = definition_on_screen();
  const int from = d.number(column, line);
  int next = 0;
  for (int n = 1; n <= d.lines(column); ++n)
    if (const int at = d.number(column, n); n != line && at >= from && (!next || at < next)) next = at;
  if (!from || !next) return;
  for (const subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_column); ++n) {
      const int at = place_of_item(page, n);
      const bool goes_too = !d.text(total, line).empty() &&
                            names_variable(page.text(item_data, n), trimmed(d.text(total, line)));
      if (at >= from && at < next && !goes_too) return;
    }
  move_columns(d, next, from - next, line);
  show_definition(d);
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

// Subtotals may print a total that its column hasn't been given yet. What only adds to a further one stays
// unseen.
void show_named_total(int line) {
  report_definition d = definition_on_screen();
  const std::string name = trimmed(d.text(total, line));
  bool any = false;
  for (subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_data); ++n) {
      const bool is_unseen = page.text(item_mask, n).empty() && page.text(item_total, n).empty();
      if (!is_unseen || !names_variable(page.text(item_data, n), name)) continue;
      for (const auto& [field, of_column] :
           {std::pair(item_mask, mask), std::pair(item_justify, justify), std::pair(item_column, column)})
        page.put(field, n, d.text(of_column, line));
      any = true;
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

// A total stands under its column, and looks like it: also when another one stood there first. What has no
// column doesn't look like that of a wrong total.
static void propose_item(int line) {
  const PWS* const task = current_pws();
  const int of = column_of_item(screen_text(item_data, line));
  const int above = std::max(line - 1, 1);
  const std::string before = task->curprompt == item_data ? trimmed(task->before_text) : "";
  const int of_before = before.empty() ? 0 : column_of_item(before);
  if (of_before && !of)
    for (const auto& [field, of_column] : {std::pair(item_mask, mask), std::pair(item_justify, justify)})
      if (screen_text(field, line) == screen_text(of_column, of_before)) put_screen_text(field, line, "");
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

void propose_place(int prompt, int line) {
  if (prompt == data) propose_column(line);
  if (prompt == item_data || prompt == head_data) chk_row_col();
}

static void take_filter_out(report_definition& d, const std::string& told) {
  const std::vector<std::string>& asked = d.items[filter_data];
  const auto line = std::ranges::find(asked, told) - asked.begin();
  if (line == std::ssize(asked)) return;
  for (int field = filter_link; field >= filter_data; --field)
    if (std::vector<std::string>& items = d.items[field]; line < std::ssize(items))
      items.erase(items.begin() + line);
}

static void put_filter_first(report_definition& d, const std::string& told_to_be_0) {
  for (int field = filter_data; field <= filter_link; ++field)
    d.items[field].insert(d.items[field].begin(), field == filter_data       ? told_to_be_0
                                                  : field == filter_operator ? "="
                                                  : field == filter_target   ? "0"
                                                                             : "");
}

// Sums shall be those of the books, and quotations are no orders. Whoever wants to see the others takes the
// line out again. What was left out for a wrong column goes with it: customers without invoices would be
// missing in a list of balances. The column `gone` is about to be deleted.
static void propose_filter(int gone = 0) {
  designer_state& s = state();
  if (!s.leaves_out_voided_of) return;
  const std::string former = *s.leaves_out_voided_of;
  report_definition d = definition_on_screen();
  const auto asks_for_voided = [](const std::string& text) { return text.find("VOIDED OF ") != text.npos; };
  if (former.empty() && std::ranges::any_of(d.items[filter_data], asks_for_voided)) return;  // the user's own
  constexpr std::array kinds = {"QUOTED", "UNPOSTED", "VOIDED"};
  for (const char* kind : kinds) take_filter_out(d, kind + (" OF " + former));
  report_definition resolved = d;
  if (gone) resolved.put(data, gone, "");
  resolve_definition(resolved, s.lookup, s.database);
  const std::string through = resolved.text(auto_select),
                    now = s.lookup.find(through, "VOIDED") ? through : "";
  if (now == former) return;
  for (const char* kind : kinds)
    if (s.lookup.find(now, kind)) put_filter_first(d, kind + (" OF " + now));
  s.leaves_out_voided_of = now;
  show_definition(d);
}

// Who asks for one item wants to see its lines, and not all that was sold with it: those have what the report
// is sorted by. Without that line it shows whole documents.
static void propose_lines(int line) {
  const designer_state& s = state();
  report_definition d = definition_on_screen();
  if (d.begins(filter_operator, '#', line) || d.text(filter_target, line).empty()) return;
  resolve_definition(d, s.lookup, s.database);
  const auto has_lines = [&](int field) { return std::ranges::any_of(d.items[field], holds_lines); };
  const bool asks_for_lines = holds_lines(d.text(filter_translation, line)) && has_lines(translation);
  if (!asks_for_lines || has_lines(sort_translation)) return;
  if (d.is_empty(sort_data) && s.lookup.find(d.text(auto_select), "NUMBER"))
    put_screen_text(sort_data, 1, "NUMBER OF " + d.text(auto_select));
  put_screen_text(sort_data, occ_count(0, sort_data) + 1, d.text(filter_data, line));
}

static std::string order_for_group(const data_words& words, const std::string& group) {
  const std::vector<std::string> named = references_in(mark_references(words, group));
  if (named.empty() || compares(group)) return "";
  return with_field_behind(state().lookup, named[0].substr(1, named[0].size() - 2));
}

static bool has_group(const data_words& words, const report_definition& d, const std::string& by) {
  return std::ranges::any_of(d.pages, [&](const subtotal_page& page) {
    return std::ranges::count(page.items[break_data], by,
                              [&](const std::string& text) { return order_for_group(words, text); });
  });
}

// Unsorted, a customer would have a subtotal behind each of his invoices. Months come in the order of their
// days, and the groups of a further subtotal within those of the one before. Where a group was a wrong one,
// the right one takes its place in the order, too, but for what the user sorts by himself.
static void propose_order(const data_words& words, const std::string& group, const std::string& former) {
  const std::string by = order_for_group(words, group), was_by = order_for_group(words, former);
  const report_definition d = definition_on_screen();
  const std::vector<std::string>& order = d.items[sort_data];
  if (by.empty() || std::ranges::count(order, by)) return;
  const bool stays = has_group(words, d, was_by) || state().typed_order.contains(was_by);
  const auto place = stays ? order.end() : std::ranges::find(order, was_by);
  put_screen_text(sort_data, static_cast<int>(place - order.begin()) + 1, by);
}

// Sorted by something else first, the records of a group still stay together within that.
static void keep_groups_sorted(const data_words& words, const std::string& former) {
  const report_definition d = definition_on_screen();
  if (!former.empty() && !std::ranges::count(d.items[sort_data], former) && has_group(words, d, former))
    put_screen_text(sort_data, d.lines(sort_data) + 1, former);
}

// The order by number and line that only a wrong filter has brought: groups wouldn't stay together in it.
// Other filters may ask for lines, too, but for `gone`, which is about to be deleted.
static void forget_lines(const data_words& words, const std::string& former, int gone = 0) {
  report_definition d = definition_on_screen();
  const std::vector<std::string>& order = d.items[sort_data];
  const bool was_proposed = order.size() > 1 && order[0].starts_with("NUMBER OF ") && order[1] == former &&
                            !state().typed_order.contains(former);
  if (!was_proposed || has_group(words, d, former)) return;
  report_definition resolved = d;
  resolve_definition(resolved, state().lookup, state().database);
  if (!holds_lines(resolved.text(sort_translation, 2))) return;
  for (int field = sort_data; field <= sort_size; ++field) {
    std::vector<std::string>& items = d.items[field];
    items.erase(items.begin(), items.begin() + std::min<std::ptrdiff_t>(2, std::ssize(items)));
  }
  show_definition(d);
  for (int n = 1; n <= d.lines(filter_data); ++n)
    if (n != gone) propose_lines(n);
}

// Who asks for all but one item means whole documents.
void follow_operator(int line) {
  forget_lines(words_here(state()), screen_text(filter_data, line));
  propose_lines(line);
}

// Data that is emptied or deleted takes along what was proposed for it alone.
void take_back_proposals(int prompt, int line, const std::string& former) {
  if (prompt == data) propose_filter(line);
  if (prompt == filter_data) forget_lines(words_here(state()), former, line);
}

int line_goes() {
  const int prompt = current_pws()->curprompt, line = current_pws()->curline;
  if (prompt >= column && prompt <= heading_justify) {
    take_back_proposals(data, line, screen_text(data, line));
    close_up_column(line);
  }
  if (prompt >= filter_data && prompt <= filter_link)
    take_back_proposals(filter_data, line, screen_text(filter_data, line));
  return 0;
}

void propose_for(const data_words& words, int prompt, int line, const std::string& text) {
  const std::string before = screen_text(column, line).empty() ? "" : screen_text(mask, line),
                    side_before = screen_text(justify, line);
  propose_place(prompt, line);
  propose_looks(prompt, line, text);
  if (prompt == data && screen_text(mask, line) != before) {
    make_room(line);
    renew_totals(line, before, side_before);
  }
  if (prompt == data) propose_filter();
  const bool is_new = !*current_pws()->before_text;
  if (prompt == item_data) print_whole_text(line);
  if (prompt == filter_data) forget_lines(words, current_pws()->before_text);
  if (prompt == filter_data || (is_new && prompt == filter_target)) propose_lines(line);
  if (prompt == break_data) propose_order(words, text, current_pws()->before_text);
  if (prompt == sort_data && !text.empty()) {
    state().typed_order.insert(text);
    keep_groups_sorted(words, current_pws()->before_text);
  }
}

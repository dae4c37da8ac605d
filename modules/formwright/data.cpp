// The prompts that name data: the check of what was typed, and what follows it when it changes.
#include <array>
#include <cstring>
#include <utility>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "designer.h"
#include "keyin/keyin.h"
#include "proposals.h"
#include "reportgen/amounts.h"
#include "reportgen/generator.h"
#include "screen/screen.h"
#include "scriptcomp/scriptcomp.h"
#include "slotio/items.h"
#include "textops/textops.h"

using namespace report_field;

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

// How a typed value is printed: as the data that it's compared with, or as the launch field for which it is.
static std::string shape_of_value(const data_words& words, int prompt, int line) {
  if (prompt == default_data) return shape_of_asked(screen_text(field_mask, line));
  if (const int with = compared_data(prompt))
    return shape_of_typed(words, definition_on_screen(), screen_text(with, line));
  const data_entry* const by = prompt == from_data || prompt == to_data ? ordered_by(state()) : nullptr;
  return by && by->mask.starts_with("' /") ? by->mask : "";
}

// 1,000 beside amounts is 1000.00, and 12312026 beside dates is 12/31/2026.
static std::string with_decimals(int prompt, int line, const std::string& text) {
  if (text.find_first_of("0123456789") == std::string::npos) return text;
  return amount_as_typed(text, shape_of_value(words_here(state()), prompt, line));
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

// A subtotal of TOTAL OF NV would show that of the customer's last invoice, and look like the sum. What may
// lack a value, such as the test of a lot, is never added up.
static bool is_taken_for_sum(const data_words& words, const std::string& text) {
  const report_definition d = definition_on_screen();
  const std::uint32_t controls = flags_from_text(d.text(report_field::controls).c_str());
  if (controls & page_control::group_heading || usual_side(usual_mask(d, text)).empty()) return false;
  return std::ranges::any_of(references_in(mark_references(words, text)), [&](const std::string& marked) {
    const std::string name = marked.substr(1, marked.size() - 2);
    const bool is_of_record = !name.ends_with(" OF SYSTEM") && !name.ends_with(" OF SCREEN");
    return is_of_record && told_if(words, name).empty() && differs_in_group(words, d, name);
  });
}

// Of records that are chosen or sorted by what they will have come to when they are printed.
static std::string fault_of_sum(int prompt, const std::string& translation) {
  if (prompt != sort_data && prompt != filter_data) return "";
  for (const std::string& sum : names_of_totals(definition_on_screen()))
    if (names_variable(translation, sum))
      return sum + " adds up what is printed.\xFE" +
             (prompt == sort_data ? "Nothing can be sorted by it."
                                  : "Groups are chosen by it on the page Subtotals,\xFE"
                                    "below the data that ends them.");
  return "";
}

// A text is looked for as it stands: an empty report would be all that comes of these.
static std::string fault_of_pattern(const std::string& text) {
  if (!text.starts_with('"')) return "";
  if (text.size() > 3 && text.ends_with("*\""))
    return "A * stands for itself here.\xFE"
           "Choose {contains}, and type " +
           text.substr(1, text.size() - 3) + ".";
  const bool names_several = in_capitals(text).find(" OR ") != text.npos;
  return names_several ? "This is looked for as a whole. Several values need a line each,\xFE"
                         "with {or} behind the first."
                       : "";
}

static void find_faults(data_words& words, int prompt, int line, const std::string& text,
                        const translated& t) {
  const designer_state& s = state();
  if (words.messages.empty() && is_formula(words, text) && !script_compile(s.database, t.text.c_str()))
    words.messages.push_back("This can't be reckoned: " + text +
                             (text.ends_with('%')              ? ". Write 10 / 100 for 10%."
                              : parts_of(text, ",").size() > 1 ? ".\xFETexts are joined by + \", \" +"
                                                               : ""));
  if (words.messages.empty() && joins_words_and_figure(words, text, t))
    words.messages.push_back(
        "Words and figures or dates don't join.\xFEPut the words into {Printed as}: Sum #,###^##.");
  for (std::string fault : {fault_of_compared_days(words, text), fault_of_sum(prompt, t.text)})
    if (!fault.empty()) words.messages.push_back(std::move(fault));
  const int with = compared_data(prompt);
  if (with) put_screen_text(with, line, as_compared(screen_text(with, line), text));
  if (with || prompt == default_data)
    if (std::string fault = value_fault(text, shape_of_value(words, prompt, line)); !fault.empty())
      words.messages.push_back(std::move(fault));
  if (std::string fault = with ? fault_of_pattern(text) : ""; !fault.empty())
    words.messages.push_back(std::move(fault));
  const std::string finder = prompt == to_data ? record_finder(s) : "";
  if (!finder.empty() && text.starts_with(finder) && text != screen_text(from_data))
    words.messages.push_back("This index takes one record at a time: the same from and to.");
  const bool is_total = std::ranges::count(words.totals, in_capitals(text)) != 0;
  const bool is_unknown =
      is_program_name(text) && t.text == text && !is_total && !script_compile(s.database, text.c_str());
  if (is_unknown) words.messages.push_back(text + " is neither a field nor a total. F5 lists the fields.");
  if (prompt == item_data && words.messages.empty() && is_taken_for_sum(words, text))
    words.messages.push_back(text + " is only that of the last record here.\xFE" +
                             "For the sum, name a total beside its column on the page Body,\xFE" +
                             "and type that name here.");
}

static void check_data(int prompt, int line) {
  const designer_state& s = state();
  std::string text = trimmed(screen_text(prompt, line));
  if (prompt == head_data && is_title_bar(text)) {
    put_screen_text(head_data, line, title_bar);
    put_screen_text(head_mask, line, title_bar);
    return follow_change(prompt, line);
  }
  if (text.empty()) {
    put_screen_text(prompt + 1, line, "");
    return follow_change(prompt, line);
  }
  if (rule_in(text).length) return follow_change(prompt, line);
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
  follow_change(prompt, line);
  constexpr int row = 16, column = 20;  // of the message
  if (!words.messages.empty()) return tell(with_backslashes(words.messages.front()), row, column);
  if (const int value = compared_value(prompt))
    put_screen_text(value, line, with_decimals(value, line, screen_text(value, line)));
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

// A subtotal comes when its data changes, and prints what the group that has ended had. Both are asked with a
// function, which is proposed for a field that was just chosen.
static std::string with_function(int prompt, const std::string& words) {
  const std::uint32_t controls = flags_from_text(screen_text(report_field::controls).c_str());
  if (prompt == break_data) return "CHANGED(" + words + ")";
  constexpr std::uint32_t other_pages =
      page_control::footer | page_control::finish | page_control::group_heading;
  return prompt == item_data && !(controls & other_pages) ? "OLD(" + words + ")" : words;
}

// "NAME OF NAME = Ruth Baker", typed in one piece, belongs into three cells, whatever stood there. Gives the
// value, for its cell.
static std::string part_condition(const designer_state& s, int line) {
  const std::string text = screen_text(filter_data, line), marked = mark_references(words_here(s), text);
  const bool is_new =
                 text != s.settled.text(filter_data, line) ||
                 (screen_text(filter_operator, line).empty() && screen_text(filter_target, line).empty()),
             is_whole = is_new && marked.find('(') == marked.npos;
  const std::size_t at = std::min({find_outside(marked, "="), find_outside(marked, "<"),
                                   find_outside(marked, ">"), find_outside(marked, "#")});
  const bool joins_several = std::ranges::any_of(std::array{" AND ", " OR "}, [&](const char* word) {
    return find_outside(marked, word) != marked.npos;
  });
  if (!is_whole || !at || at == marked.npos || joins_several || is_statement(text)) return "";
  const std::size_t behind = std::min(marked.find_first_not_of("=<>#", at), marked.size());
  std::string data = trimmed(marked.substr(0, at));
  if (text.find('$') == text.npos) std::erase(data, '$');
  put_screen_text(filter_data, line, data);
  put_screen_text(filter_operator, line, marked.substr(at, behind - at));
  return trimmed(marked.substr(behind));
}

int doldol_res() {
  PWS* const task = current_pws();
  designer_state& s = state();
  const int prompt = task->curprompt, line = std::max<int>(task->curline, 1);
  if (prompt == filter_operator) follow_change(prompt, line);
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
  if (prompt == filter_data) type_over_filter(line);
  const std::string value = prompt == filter_data ? part_condition(s, line) : "";
  check_data(prompt, line);
  if (value.empty()) return 0;
  put_screen_text(filter_target, line, value);
  check_data(filter_target, line);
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
  else if (is_total) {
    rename_total(trimmed(task->before_text), text);
    follow_change(prompt, line);
  }
  if (prompt == variable_name || prompt == variable_type) {
    const std::string type = screen_text(variable_type, line), names = screen_text(variable_name, line);
    const script_trial told;
    if (!type.empty() && !names.empty()) script_compile(state().database, (type + " " + names).c_str());
  }
  return 0;
}

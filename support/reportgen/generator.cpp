// What the three parts of the generator share: literals, statements, conditions, freeform code.
#include "generator.h"
#include <cstring>
#include "dataset/dataset.h"
#include "definition_file.h"
#include "references.h"
#include "scriptcomp/scriptcomp.h"
#include "scripttypes/scripttypes.h"
#include "textops/textops.h"

using namespace report_field;
constexpr auto npos = std::string::npos;

// Texts ----------------------------------------------------------------------------------------------------

std::string quoted(const std::string& text) {
  std::string literal = "\"";
  for (const char c : text) {
    const bool control = c == '\r' || c == '\n' || c == 0 || c == 4 || c == '\xFF';
    literal += control ? ' ' : c;
    if (c == '"') literal += c;
  }
  return literal + '"';
}

int type_of(int database, const std::string& expression) {
  std::uint16_t type = 0, size = 0;
  script_compile(database, expression.c_str());
  script_last_type(&type, &size);
  return type;
}

bool holds_lines(const std::string& translation) {
  const std::string upper = in_capitals(translation);
  return upper.find("(MULTI") != npos || upper.find("(MULT1") != npos;
}

std::string asked_field(const std::string& translation) {
  const std::size_t from = translation.find("$$prompt ");
  constexpr std::string_view end = " of screen$";
  const std::size_t to = from == npos ? npos : translation.find(end, from);
  return to == npos ? "" : translation.substr(from, to + end.size() - from);
}

std::string launch_field(int n) {
  return std::string("$$prompt ") + (n < 10 ? "0" : "") + std::to_string(n) + " of rg_report$ of screen$";
}

// A reference may hold others in its brackets: $AMOUNT($LINE(MULTI) OF A$) OF B$.
std::string rewrite_multi_refs(const std::string& translation) {
  std::string text = translation;
  std::vector<int> references;  // that are open: the brackets in each
  bool in_quotes = false;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const char c = text[at];
    if (c == '"' && references.empty()) in_quotes = !in_quotes;
    if (in_quotes) continue;
    if (c == '$' && !references.empty() && !references.back())
      references.pop_back();
    else if (c == '$')
      references.push_back(0);
    if (references.empty()) continue;
    if (in_capitals(text.substr(at, 6)) == "(MULTI") text[at + 5] = '1';
    references.back() += (c == '(') - (c == ')');
  }
  return text;
}

// Statements -----------------------------------------------------------------------------------------------

static bool is_word_char(char c) {
  const unsigned char u = c;
  return std::isalnum(u) || c == '_' || (u >= 128 && u <= 154) || (u >= 160 && u <= 165) ||
         (u >= 224 && u <= 239);
}

// "DATA" that stands alone, before "=" or " =". npos: there is none from there on.
std::size_t find_assigned_data(const std::string& text, std::size_t from) {
  for (std::size_t at = from; (at = find_outside(text, "DATA", at)) != npos; ++at) {
    const std::size_t behind = at + 4;
    const bool alone =
        (!at || !is_word_char(text[at - 1])) && (behind == text.size() || !is_word_char(text[behind]));
    const std::size_t sign = text.find_first_not_of(' ', behind);
    if (alone && sign != npos && text[sign] == '=' && text[sign + 1] != '=') return at;
  }
  return npos;
}

bool is_statement(const std::string& translation) {
  return in_capitals(translation).starts_with("IF ") || find_outside(translation, " IF ") != npos ||
         find_outside(translation, ":IF ") != npos || find_assigned_data(translation, 0) != npos;
}

std::string with_data_as(const std::string& variable, const std::string& statement) {
  std::string text = statement;
  for (std::size_t at = 0; (at = find_assigned_data(text, at)) != npos; at += variable.size())
    text.replace(at, 4, variable);
  return text;
}

static std::size_t end_of_value(const std::string& statement, std::size_t from) {
  return std::min(
      {find_outside(statement, " ELSE ", from), find_outside(statement, ":", from), statement.size()});
}

std::string assigned_text(const std::string& statement) {
  const std::size_t data = find_assigned_data(statement, 0);
  if (data == npos) return "";
  const std::size_t from = statement.find('=', data) + 1;
  return trimmed(statement.substr(from, end_of_value(statement, from) - from));
}

std::string with_values(std::string statement, const std::function<std::string(const std::string&)>& other) {
  for (std::size_t at = 0; (at = find_assigned_data(statement, at)) != npos;) {
    const std::size_t from = statement.find('=', at) + 1, length = end_of_value(statement, from) - from;
    const std::string value = " " + other(trimmed(statement.substr(from, length)));
    statement.replace(from, length, value);
    at = from + value.size();
  }
  return statement;
}

void print_masked(generator& g, const std::string& place, const std::string& mask,
                  const std::vector<std::string>& values) {
  constexpr std::size_t usual_line = 70, least_line = 20;
  if (values.empty()) {  // then it is no mask, and shows as it stands
    std::string text;
    for (std::size_t at = 0; at < mask.size(); ++at)
      if (mask[at] != '\\' || ++at < mask.size()) text += mask[at];
    return g.emit("??" + place + quoted(text));
  }
  g.emit("??" + place + quoted(mask) + ", &");
  std::string line;
  for (const std::string& value : values) {
    const bool link = value.starts_with("hot_var(");
    const bool full = line.size() + value.size() > usual_line && line.size() > least_line;
    if (full || (link && line.size() > usual_line)) {
      g.emit(line + ", &");
      line.clear();
    }
    line += (line.empty() ? "" : ",") + value;
  }
  g.emit(line);
}

// Ends a statement that begins with the condition for wide figures.
void print_either(generator& g, const std::string& place, const masked_line& line,
                  const std::vector<std::string>& values) {
  print_masked(g, place, line.text_for_wide, values);
  g.lines.back() += " &";
  g.emit("else &");
  print_masked(g, place, line.text, values);
}

void print_line(generator& g, const std::string& place, const masked_line& line,
                const std::vector<std::string>& values) {
  if (line.text_for_wide.empty()) return print_masked(g, place, line.text, values);
  const char* joined = "if ";
  for (std::size_t n = 0; n < values.size(); ++n) {
    if (!line.fields[n].room_beside) continue;
    g.emit(joined + ("len(" + values[n] + ") <= " + std::to_string(line.fields[n].room_beside)) + " &");
    joined = "and ";
  }
  for (std::size_t n = 0; n < values.size(); ++n)
    if (line.fields[n].most_digits)
      g.emit("or len(" + values[n] + ") > " + std::to_string(line.fields[n].most_digits) + " &");
  print_either(g, place, line, values);
}

// Conditions -----------------------------------------------------------------------------------------------

namespace {
struct joint {
  std::size_t at, behind;  // the blank before the word, and the one behind it
  bool is_or;
};
}

// Only words outside of quotes, references and deeper brackets join two tests.
static std::vector<joint> joints_of(const std::string& line, int deepest) {
  std::vector<joint> found;
  int open = 0;
  for (std::size_t at = 0; at < line.size(); ++at) {
    if (line[at] == '"' || line[at] == '$') {
      at += std::max(script_match_pair(line.c_str() + at) - 1, 0);
      continue;
    }
    open += (line[at] == '(') - (line[at] == ')');
    const std::string ahead = in_capitals(line.substr(at, 5));
    if (open <= deepest && ahead == " AND ") found.push_back({at, at + 4, false});
    if (open <= deepest && ahead.starts_with(" OR ")) found.push_back({at, at + 3, true});
  }
  return found;
}

// A long condition goes over several lines. Where AND and OR meet, brackets make it read from left to right.
void generator::rg2_breakup_line(const std::string& condition) {
  std::string line = condition;
  constexpr std::size_t behind_if = 3;
  const std::vector<joint> joints = joints_of(line, 0);
  const auto other = std::ranges::find_if(joints, [&](const joint& j) { return j.is_or != joints[0].is_or; });
  const bool mixed = other != joints.end();
  if (mixed) {
    line.insert(other->behind + 1, "(");
    line.insert(other->at, ")");
    line.insert(behind_if, "(");
    line.insert(line.size() - 1, ")");
  }
  std::size_t from = 0;
  for (const joint& j : joints_of(line, mixed ? 1 : 0)) {
    emit((from ? "  " : "") + line.substr(from, j.behind - from) + "&");
    from = j.behind;
  }
  emit((from ? "  " : "") + line.substr(from));
}

void generator::write_condition(const std::vector<condition_line>& tests) {
  std::string line = "if ";
  for (std::size_t n = 0; n < tests.size(); ++n)
    line += (n ? " " + tests[n - 1].link + " " : "") + tests[n].test;
  rg2_breakup_line(line + " &");
}

// Freeform code --------------------------------------------------------------------------------------------

// A line without a section belongs to the one that was named above it.
void generator::write_freeform_section(int section) {
  constexpr int indent = 49;
  const std::string blanks(indent, ' '), number = std::to_string(section);
  emit(blanks + "! ZEX Freeform (" + number + ") - your code goes here. <<<<<<<<<<<<<<<<<<<<<<< Section " +
       number);
  bool named = false;
  for (int n = 1; n <= d.lines_between(code_section, code); ++n) {
    const std::string cell = trimmed(d.text(code_section, n));
    if (!cell.empty()) named = cell == number;
    if (!named) continue;
    std::string line = d.text(code, n);
    if (const std::size_t tag = line.find("{CODE    }"); tag != npos) {
      line.erase(0, tag + 10);
      line.erase(0, std::min(line.find_first_not_of(' '), line.size()));
    }
    emit(blanks + line);
  }
}

// The definition -------------------------------------------------------------------------------------------

static bool names_lines(const report_fields& in, std::initializer_list<int> fields) {
  return std::any_of(fields.begin(), fields.end(), [&](int field) {
    return std::any_of(in.items[field].begin(), in.items[field].end(), holds_lines);
  });
}

void generator::read_definition() {
  wraps = !d.begins(report_field::wrap, 'N');
  doubles = d.begins(double_space, 'Y');
  gray = d.begins(gray_bar, 'Y');
  has_filters = !d.is_empty(filter_translation);
  exports = d.begins(report_field::exports, 'Y');
  for (const char type : {'C', 'Q'})
    if (d.begins(report_field::export_type, type)) export_type = type;
  detail =
      d.text(report_field::detail).empty() ? "D" : in_capitals(d.text(report_field::detail).substr(0, 1));
  const std::string own = database_name(database);
  several_companies = d.lines(company) > 1 || (d.lines(company) == 1 && !d.text(company).empty() &&
                                               in_capitals(d.text(company)) != in_capitals(own));
  multiple = names_lines(d, {head_translation, translation, sort_translation, filter_translation,
                             filter_target_translation, from_translation, to_translation});
  for (int p = 1; p <= pages(); ++p) {
    const subtotal_page& page = page_of(p);
    const std::uint32_t controls = controls_of(page);
    if (controls & page_control::footer) footer_page = p;
    if (controls & page_control::finish) finish_page = p;
    if (controls & page_control::group_heading) heading_pages.push_back(p);
    multiple |= names_lines(page, {break_translation, target_translation, item_translation});
    for (const int field : {break_translation, target_translation})
      for (const std::string& text : page.items[field])
        changes_asked |= find_outside(in_capitals(text), "CHANGED(") != npos;
    int hot = 0;
    for (const int n : order_subtotal_items(page)) hot += subtotal_item(d, page, n).hot;
    hot_count = std::max(hot_count, hot);
  }
  int hot = 0;
  for (const masked_item& i : this->page.columns) hot += i.hot;
  hot_count = std::max(hot_count, hot);
  has_hot_spots = hot_count > 0;
  if (exports) {
    heading_pages.clear();
    footer_page = finish_page = 0;
  }
  read_page_totals();
}

bool names_total(const subtotal_page& page, const std::string& name) {
  for (const int field : {item_translation, break_translation, target_translation})
    for (const std::string& text : page.items[field])
      if (names_variable(text, name)) return true;
  return false;
}

// A total that a subtotal prints begins anew behind it. Where several pages print the same one, each counts
// it for itself: else a month's sum would be what is left behind the last customer's, and the whole report's
// 0. The foot of a page always does.
void generator::read_page_totals() {
  chosen_groups = page_of_chosen_groups();
  std::vector<std::string> names = total_names();
  std::ranges::sort(names);
  names.erase(std::unique(names.begin(), names.end()), names.end());
  for (const std::string& name : names) {
    bool begins_anew = false;
    for (int p = 1; p <= pages(); ++p) {
      const subtotal_page& page = page_of(p);
      if (p == finish_page) continue;
      const bool names_it = counts_total(p, name), resets_all = controls_of(page) & page_control::resets_all;
      if (names_it && (begins_anew || p == footer_page))
        page_totals.push_back({name, "PAGE" + std::to_string(p) + "_" + name, p});
      if (p == footer_page)
        begins_anew |= resets_all;
      else if (!page.is_empty(break_translation))
        begins_anew |= names_it || resets_all;
    }
    if (begins_anew && finish_page && names_total(page_of(finish_page), name))
      page_totals.push_back({name, "ALL_" + name, finish_page});
  }
}

std::vector<std::string> generator::sums_of(const std::string& name) const {
  std::vector<std::string> all{name};
  for (const page_total& own : page_totals)
    if (own.name == name) all.push_back(own.variable);
  return all;
}

std::string generator::with_page_totals(std::string text, int page) const {
  for (const page_total& own : page_totals)
    if (own.page == page) text = with_variable(text, own.name, own.variable);
  return text;
}

bool names_variable(const std::string& text, const std::string& name) {
  return with_variable(text, name, name + "_") != text;
}

std::string with_variable(const std::string& text, const std::string& name, const std::string& other) {
  std::string all = text;
  for (std::size_t at = 0; (at = find_outside(in_capitals(all), in_capitals(name), at)) != npos;) {
    const std::size_t behind = at + name.size();
    const bool alone =
        (!at || !is_word_char(all[at - 1])) && (behind == all.size() || !is_word_char(all[behind]));
    if (alone) all.replace(at, name.size(), other);
    at += alone ? other.size() : 1;
  }
  return all;
}

// The file that is gone through and the index that orders it.
void generator::read_selection() {
  file = data_lookup::plain(d.text(auto_select).empty() ? d.text(select_file) : d.text(auto_select));
  if (!lookup.has_file(file) && !is_program_name(file)) file.clear();
  read_own_amounts();
  const named_index told = index_of_text(d.text(select_index));
  index_file = told.file.empty() ? file : told.file;
  index = told.index;
  const auto is_words = [](const std::string& name) {
    return std::all_of(name.begin(), name.end(), [](char c) { return is_word_char(c) || c == ' '; });
  };
  if (!is_words(index) || !is_words(index_file)) {
    index.clear();
    index_file = file;
  }
  if (index_file != file) path = lookup.path_between(index_file, file);
  const record_ptr opened = open_index(database, {index_file, index});
  if (!opened) return;
  const index_segment* segments = index_of(opened.get()).segments;
  first_segment = segments[0].type & segment_type::kind;
  for (int n = 0; n < 16 && segments[n].length; ++n) {
    has_subfield |= (segments[n].type & segment_type::kind) == segment_type::sub_number;
    repeats |= segments[n].type & (segment_type::each_occurrence | segment_type::each_word);
  }
  repeats |= has_subfield;
}

// The record that a text names, as program text; empty: it names none. Two customers or employees may have
// the same name, and two items the same description.
static std::string named_record(const std::string& text) {
  if (!text.starts_with('$') || script_match_pair(text.c_str()) != std::ssize(text)) return "";
  const std::size_t last_step = text.rfind("->");
  const std::string named = in_capitals(text.substr(last_step == npos ? 1 : last_step + 2));
  const bool is_name = named.starts_with("NAME OF ") || named == "DESCRIPTION OF INVENTORY$";
  return is_name ? "find_dma(" + text + ")" : "";
}

// A report that is sorted by names keeps the records of one name apart, and gives each its own subtotal,
// whatever it is sorted by. In several companies a customer has a record in each: he is known by his code
// there, and an item by its number, as long as they are also called the same.
static void tell_records_apart(report_definition& d, bool several_companies) {
  const auto code_of = [](const std::string& record) { return "record_number(" + record + ")"; };
  for (int n = d.lines(sort_translation); n > 0; --n) {
    const std::string record = named_record(d.text(sort_translation, n));
    if (record.empty()) continue;
    const std::pair<int, std::string> segment[] = {
        {sort_data, d.text(sort_data, n)},
        {sort_translation, several_companies ? code_of(record) : record},
        {sort_type, several_companies ? "_STRING" : "_DOUBLEINT"},
        {sort_size, several_companies ? "20" : "8"}};
    for (const auto& [field, text] : segment) {
      d.items[field].resize(std::max(d.lines(field), n));
      d.items[field].insert(d.items[field].begin() + n, text);
    }
  }
  for (subtotal_page& page : d.pages)
    for (std::string& test : page.items[break_translation]) {
      const std::string name = changing_data(test), record = named_record(name);
      if (record.empty()) continue;
      test = "CHANGED(" + (several_companies ? name + " + \"|\" + " + code_of(record) : record) + ")";
    }
}

// A quotient of whole numbers would lose its rest.
std::string with_fractions(std::string text) {
  for (std::size_t at = 0; (at = find_outside(text, "/", at)) != npos;) {
    text.insert(at, "* 1.0 ");
    at += std::strlen("* 1.0 /");
  }
  return text;
}

// 5 percent of an invoice are whole cents: a column adds up to its total as it is printed.
static std::string in_whole_cents(const std::string& text) { return "rounded(" + with_fractions(text) + ")"; }

// TAX OF NV * 100 / TOTAL OF NV; "TOTAL OF NV / 100" is how whole dollars were told, without their cents.
static bool divides_by_data(const std::string& text) {
  const std::size_t sign = find_outside(text, "/");
  return sign != npos && text.find_first_of("0123456789", sign) != text.find_first_not_of(' ', sign + 1);
}

void keep_fractions(report_definition& d) {
  const auto is_reckoned = [](const std::string& words) {
    return find_outside(words, "/") != npos || find_outside(words, "*") != npos;
  };
  const auto is_amount = [](const std::string& shape, const std::string& text) {
    return shape.find('^') != npos && !text.empty() && !is_statement(text);
  };
  const auto is_whole = [](const std::string& shape, const std::string& text) {
    return shape.find('#') != npos && shape.find_first_of("^.") == npos && !is_statement(text);
  };
  // December's (12 + 2) / 3 is the fourth quarter, not the fifth.
  const auto is_of_date = [](const std::string& text) { return find_outside(text, "stodt(") != npos; };
  const auto put = [&](int n, const std::string& text, const char* type) {
    d.put(translation, n, text);
    d.put(variable, n, type);
  };
  for (int n = 1; n <= d.lines(translation); ++n) {
    const std::string& text = d.text(translation, n);
    const std::string& shape = d.text(mask, n);
    const bool is_real = d.text(variable, n) == "7" || d.text(variable, n) == "8",
               divides = find_outside(d.text(data, n), "/") != npos;
    if ((is_amount(shape, text) && (is_real || divides)) ||
        (!text.empty() && is_whole(shape, text) && divides_by_data(d.text(data, n))))
      put(n, in_whole_cents(text), "6");
    else if (divides && shape.find(".#") != npos && !is_statement(text))
      put(n, with_fractions(text), "8");
  }
  for (subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_data); ++n) {
      const std::string &text = page.text(item_translation, n), &shape = page.text(item_mask, n);
      const bool is_added = is_amount(shape, text) &&
                            (!page.text(item_total, n).empty() || divides_by_data(page.text(item_data, n)));
      if ((is_added || is_whole(shape, text)) && is_reckoned(text) && !is_of_date(text))
        page.put(item_translation, n, in_whole_cents(text));
    }
  for (int n = 1; n <= d.lines(head_data); ++n) {
    const std::string &text = d.text(head_translation, n), &shape = d.text(head_mask, n);
    const bool is_one_value = parts_of(text, ",").size() == 1;
    if (!is_one_value || is_statement(text) || !divides_by_data(d.text(head_data, n))) continue;
    d.put(head_translation, n, shape.find(".#") == npos ? in_whole_cents(text) : with_fractions(text));
  }
}

// Phone numbers are stored as their digits, or as they were typed where they are foreign ones.
static void show_phones(report_definition& d) {
  constexpr std::string_view shape = "(###) ###-####";
  const auto settle = [&](report_fields& in, int shape_field, int value_field) {
    for (int n = 1; n <= in.lines(shape_field); ++n) {
      std::string shown = in.text(shape_field, n);
      const std::string& value = in.text(value_field, n);
      const std::size_t at = shown.find(shape);
      if (at == npos || value.empty() || is_statement(value)) continue;
      in.put(value_field, n, "phone_text(" + value + ")");
      in.put(shape_field, n, shown.replace(at, shape.size(), "~"));
    }
  };
  settle(d, head_mask, head_translation);
  settle(d, mask, translation);
  for (subtotal_page& page : d.pages) settle(page, item_mask, item_translation);
}

// How a field is usually shown, also when it is told by its total's name or as OLD(...). Empty: the text
// reckons.
static std::string usual_shape(const data_words& words, const report_definition& d, const std::string& told) {
  std::string text = without_old(trimmed(told));
  for (int n = 1; n <= d.lines(total) && is_program_name(text); ++n)
    if (in_capitals(trimmed(d.text(total, n))) == in_capitals(text)) text = trimmed(d.text(data, n));
  const std::string marked = mark_references(words, text);
  if (!marked.starts_with('$') || script_match_pair(marked.c_str()) != std::ssize(marked)) return "";
  data_words quiet = words;
  return translate(quiet, marked).mask;
}

// "Printed on ~" shows a date, not the number of its day. And of an invoice's quantities, which are stored
// with their point, "###^##" would show hundredths: 0.10 for 10.
static void fit_masks(report_definition& d, const data_words& words) {
  const auto settle = [&](report_fields& in, int data_field, int shape_field) {
    for (int n = 1; n <= in.lines(shape_field); ++n) {
      std::string shown = in.text(shape_field, n);
      const std::vector<mask_field> fields = fields_of(shown);
      const std::string usual = fields.size() == 1 ? usual_shape(words, d, in.text(data_field, n)) : "";
      if (usual.empty()) continue;
      const std::size_t at = fields[0].at, point = shown.find('^', at);
      if (usual.starts_with("' /") && shown.substr(at, fields[0].length) == "~")
        shown.replace(at, 1, usual);
      else if (usual.find(".#") != npos && point < at + fields[0].length)
        shown[point] = '.';
      in.put(shape_field, n, shown);
    }
  };
  settle(d, head_data, head_mask);
  settle(d, data, mask);
  for (subtotal_page& page : d.pages) settle(page, item_data, item_mask);
}

// SALES - COSTS reckons with totals alone.
static bool names_only_totals(const report_definition& d, data_words words, const std::string& text) {
  translate(words, text);
  const auto is_named = [&](const std::string& name) { return names_variable(text, name); };
  return words.files.empty() && !is_program_name(trimmed(text)) &&
         std::ranges::any_of(names_of_totals(d), is_named);
}

// "IF VOIDED OF NV = 0 DATA = TOTAL OF NV ELSE DATA = 0" within a formula, where a comparison is 1 or 0.
// Empty: it decides in another way.
static std::string as_factor(const std::string& statement) {
  const std::size_t data = find_assigned_data(statement, 0), other = find_outside(statement, " ELSE ");
  if (!in_capitals(statement).starts_with("IF ") || data == npos || find_outside(statement, ":") != npos)
    return "";
  const std::string asked = "((" + trimmed(statement.substr(3, data - 3)) + ") # 0)",
                    chosen = asked + " * (" + assigned_text(statement) + ")";
  if (other == npos) return chosen;
  const std::string otherwise = assigned_text(statement.substr(other));
  return otherwise.empty() ? "" : chosen + " + (1 - " + asked + ") * (" + otherwise + ")";
}

using column_values = std::vector<std::pair<std::string, std::string>>;  // by the names of their totals

static std::string with_all_columns(std::string text, const column_values& values) {
  for (const auto& [name, value] : values) text = with_variable(text, name, value);
  return text;
}

// "/ 100" of "SALES / 100"
static std::string numbers_in(const std::string& term) {
  std::string numbers;
  for (const std::string& factor :
       parts_of(term.substr(std::min(term.find_first_not_of("+- "), term.size())), "*/"))
    if (factor.find_first_not_of("0123456789.*/ ") == npos) numbers += trimmed(factor);
  return numbers;
}

// Columns stand for their values in the row: MARGIN * 100 / SALES, (SALES - COSTS) * RATE OF PY. But added to
// data of the record, or compared with it, a total is what the rows above have come to: SALES + TOTAL OF NV
// is a running sum.
static std::string with_columns_of_row(std::string text, const column_values& values) {
  if (text.find('$') == npos) return with_all_columns(text, values);
  std::string all;
  if (const std::vector<std::string> terms = parts_of(text, "+-<>=#"); terms.size() > 1) {
    for (const std::string& term : terms) {
      const auto is_added_alike = [&](const std::string& other) {  // SALES / 100 + TOTAL OF NV / 100
        return other.find('$') != npos && numbers_in(other) == numbers_in(term);
      };
      const bool is_running = term.find('$') == npos && (parts_of(term, "*/").size() == 1 ||
                                                         std::ranges::any_of(terms, is_added_alike));
      all += is_running ? term : with_columns_of_row(term, values);
    }
    return all;
  }
  if (const std::vector<std::string> factors = parts_of(text, "*/"); factors.size() > 1) {
    for (const std::string& factor : factors) all += with_columns_of_row(factor, values);
    return all;
  }
  const std::size_t bracket = find_outside(text, "(") + 1;
  const int length = bracket ? script_match_pair(&text[bracket - 1]) : 0;
  if (length < 2) return text;
  const std::string inner = text.substr(bracket, length - 2);
  return text.replace(bracket, inner.size(), with_columns_of_row(inner, values));
}

// IF MARGIN > 10 AND DATE OF NV > 30 DATA = SALES
static std::string with_columns_in_statement(const std::string& statement, const column_values& values) {
  const auto settle = [&](const std::string& text) { return with_columns_of_row(text, values); };
  const std::string text = with_values(statement, settle);
  const std::size_t data = find_assigned_data(text, 0);
  if (!in_capitals(text).starts_with("IF ") || data == npos || find_outside(text, ":") != npos) return text;
  std::string asked;
  for (std::size_t from = 0; from < data;) {
    const std::size_t end =
        std::min({find_outside(text, " AND ", from + 1), find_outside(text, " OR ", from + 1), data});
    asked += settle(text.substr(from, end - from));
    from = end;
  }
  return asked + text.substr(data);
}

static std::string value_in_row(const report_definition& d, const data_words& words, int n,
                                std::vector<int> asking = {}) {
  const std::string& text = d.text(translation, n);
  column_values values;
  asking.push_back(n);
  for (int of = 1; of <= d.lines(total); ++of) {
    const std::string name = trimmed(d.text(total, of));
    if (!is_program_name(name) || std::ranges::count(asking, of) || !names_variable(text, name)) continue;
    std::string value = value_in_row(d, words, of, asking);
    if (is_statement(value)) value = as_factor(value);
    if (!value.empty()) values.emplace_back(name, "(" + value + ")");
  }
  if (values.empty() || is_program_name(trimmed(text))) return text;
  if (names_only_totals(d, words, d.text(data, n))) return with_all_columns(text, values);
  return is_statement(text) ? with_columns_in_statement(text, values) : with_columns_of_row(text, values);
}

static void take_values_of_row(report_definition& d, const data_words& words) {
  const report_definition told = d;
  for (int n = 1; n <= d.lines(translation); ++n) d.put(translation, n, value_in_row(told, words, n));
}

// A column that isn't divided, and prints with the decimals that its data has.
static bool stands_for_its_data(const report_definition& d, const data_words& words, int n) {
  report_definition fitted = d;
  fit_products(words, fitted);
  return find_outside(d.text(data, n), "/") == npos && fitted.text(translation, n) == d.text(translation, n);
}

// 2 * CREDIT + SALES, where CREDIT is BALANCE OF AR - TOTAL OF NV, becomes what it stands for: the balance of
// a customer counts once in the column's total only where the column itself names it.
static void write_out_linked_columns(report_definition& d, const data_words& words) {
  const auto is_linked = [&](const std::string& name) {
    return !linked_amount(words, d, name, name).empty();
  };
  for (int n = 1; n <= d.lines(total); ++n) {
    const std::string text = d.text(translation, n),
                      whole = is_statement(text) ? text : value_in_row(d, words, n);
    if (whole == text || std::ranges::none_of(references_in(whole), is_linked)) continue;
    report_definition told = d;  // with the words of its user in place of what they were translated to
    bool is_plain = true;
    for (int of = 1; of <= d.lines(data); ++of) {
      const std::string name = trimmed(d.text(total, of));
      const bool is_named = of != n && is_program_name(name) && names_variable(text, name);
      is_plain = is_plain && (!is_named || stands_for_its_data(d, words, of));
      told.put(translation, of, mark_references(words, d.text(data, of)));
    }
    if (!is_plain) continue;
    d.put(data, n, value_in_row(told, words, n));
    d.put(translation, n, whole);
  }
}

int count_of_total(const report_definition& d, const std::string& name) {
  if (!is_program_name(name)) return 0;
  const auto is_it = [&](const std::string& told) { return in_capitals(trimmed(told)) == in_capitals(name); };
  std::ptrdiff_t count = std::ranges::count_if(d.items[total], is_it);
  for (const subtotal_page& page : d.pages) count += std::ranges::count_if(page.items[item_total], is_it);
  return static_cast<int>(count);
}

// "SALES - COSTS": totals of one column each, and nothing else.
static bool is_sum_of_totals(const report_definition& d, std::string text) {
  if (text.find_first_of("+-") == npos) return false;
  for (const std::string& name : d.items[total])
    if (count_of_total(d, trimmed(name)) == 1) text = with_variable(text, trimmed(name), "");
  return text.find_first_not_of("+-() ") == npos;
}

// What a column SALES - COSTS comes to is the difference of their totals. The rows may add up to something
// else: the customer's balance stands beside each of his invoices, but counts once.
static void reckon_with_totals(report_definition& d) {
  constexpr int deepest = 4;  // a column of columns
  for (int depth = 0; depth < deepest; ++depth)
    for (int n = 1; n <= d.lines(total); ++n) {
      const std::string name = trimmed(d.text(total, n)), &formula = d.text(translation, n);
      if (count_of_total(d, name) != 1 || names_variable(formula, name) || !is_sum_of_totals(d, formula))
        continue;
      for (subtotal_page& page : d.pages)
        for (const int field : {break_translation, target_translation, item_translation, item_data})
          for (std::string& text : page.items[field]) text = with_variable(text, name, "(" + formula + ")");
    }
}

// The values of a heading's item are fitted as if each stood there alone.
static void with_headings_parted(report_definition& d, const std::function<void()>& fit) {
  std::vector<std::vector<heading_value>> whole;
  for (int line = 1; line <= d.lines_between(head_data, head_mask); ++line)
    whole.push_back(values_of_heading(d, line));
  const std::vector<std::string> told = d.items[head_data];
  for (const int field : {head_data, head_translation, head_mask}) d.items[field].clear();
  for (const std::vector<heading_value>& values : whole)
    for (const heading_value& value : values) {
      d.add(head_data, value.data);
      d.add(head_translation, value.translation);
      d.add(head_mask, value.mask);
    }
  fit();
  const report_definition fitted = d;
  for (const int field : {head_translation, head_mask}) d.items[field].clear();
  d.items[head_data] = told;
  int part = 0;
  for (const std::vector<heading_value>& values : whole) {
    std::string text, shape;
    for (std::size_t n = 0; n < values.size(); ++n) {
      ++part;
      text += (n ? "," : "") + fitted.text(head_translation, part);
      shape += fitted.text(head_mask, part);
    }
    d.add(head_translation, text);
    d.add(head_mask, shape);
  }
}

constexpr const char* version_mark = "! Made by the report designer, version ";

std::vector<std::string> make_program(const report_definition& told, const data_lookup& lookup,
                                      int database) {
  report_definition d = told;
  reckon_with_totals(d);
  write_out_linked_columns(d, {lookup, database, data_lookup::plain(d.text(auto_select))});
  part_linked_amounts({lookup, database, data_lookup::plain(d.text(auto_select))}, d);
  with_headings_parted(d, [&] {
    fit_masks(d, {lookup, database, data_lookup::plain(d.text(auto_select))});
    fit_products({lookup, database, data_lookup::plain(d.text(auto_select))}, d);
    keep_fractions(d);
    show_phones(d);
  });
  take_values_of_row(d, {lookup, database, data_lookup::plain(d.text(auto_select))});
  keep_groups_together(d, database);
  generator g{d, lookup, database, lay_out_page(d)};
  g.emit(version_mark + std::to_string(generator_version));
  g.read_definition();
  tell_records_apart(d, g.several_companies);
  g.read_selection();
  g.make_code1();
  g.make_code2();
  g.make_code3();
  return std::move(g.lines);
}

void name_own_company(report_definition& d, int database) {
  const auto opens_companies = [](const std::string& line) { return line.find("db_id == ") != npos; };
  if (d.lines(company) > 1 || std::ranges::any_of(d.items[listing], opens_companies)) return;
  d.put(company, 1, database_name(database));
  d.put(dot, 1, "{{b=dot_green,h1,v1,w=.115}}");
}

int program_version(const std::string& program) {
  const std::size_t mark = program.rfind(version_mark);
  return mark == npos ? 0 : std::atoi(program.c_str() + mark + std::strlen(version_mark));
}

std::string with_current_program(const std::string& file, int database) {
  report_definition d;
  std::string told;
  if (program_version(file) >= generator_version || is_changed_by_hand(file) ||
      !read_definition(file, d, &told))
    return file;
  const script_names own;
  const data_lookup lookup = read_lookup(database);
  name_own_company(d, database);
  show_amounts_with_point(d, lookup, database);
  settle_subtotals(d, lookup);
  print_asked_as_typed(d);
  if (!resolve_definition(d, lookup, database).empty()) return file;
  const std::string renewed = definition_text(d) + program_text(make_program(d, lookup, database));
  zex_program* const program = zex_compile(renewed.c_str(), told.data(), 0);
  zex_free(program);
  return program ? renewed : file;
}

// A definition on its way to the program, and what the three parts of the generator share: print statements,
// conditions, freeform code.
#include "generator.h"
#include <cstring>
#include "amounts.h"
#include "dataset/dataset.h"
#include "definition_file.h"
#include "references.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

using namespace report_field;
constexpr auto npos = std::string::npos;

// Writes one print statement over as many lines as its values need. The last line goes out without
// a continuation sign, so print_either can append one and go on with the same statement.
void print_masked(generator& g, const std::string& place, const std::string& mask,
                  const std::vector<std::string>& values) {
  // A value moves to the next line if it would take this one past 70 characters, but not while the
  // line has 20 or fewer. With 15 characters there, a value of 80 still joins them, since a break
  // would leave a stub.
  constexpr std::size_t usual_line = 70, least_line = 20;
  if (values.empty()) {  // then it is no mask, and shows as it stands
    std::string text;
    // A backslash is dropped and the character behind it is kept as it is, so two give one. A
    // single one at the very end vanishes.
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
  // The caller must have left a condition open, its last line ending in "&": the wide text is what
  // it prints when it holds, the usual text follows behind "else".
  print_masked(g, place, line.text_for_wide, values);
  // print_masked ended its statement. Without this sign the "else" would stand alone.
  g.lines.back() += " &";
  g.emit("else &");
  print_masked(g, place, line.text, values);
}

void print_line(generator& g, const std::string& place, const masked_line& line,
                const std::vector<std::string>& values) {
  // Without a text for wide figures there is nothing to choose, and no condition is written.
  if (line.text_for_wide.empty()) return print_masked(g, place, line.text, values);
  // The tests read "if len(a) <= 6 and len(b) <= 8 or len(c) > 10", each on its own line. Only a
  // field with room_beside writes the "if", so a line with a wide text needs at least one such
  // field: else the statement would begin with "or". `fields` and `values` run in step.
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
// For " AND " found at 10, `at` is 10 and `behind` is 14; for " OR " they are 10 and 13.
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
      // Jumps to the last character of the quoted text or reference, and the loop steps past it. A
      // result below 1 counts as no pair, and the sign is then an ordinary character.
      at += std::max(script_match_pair(line.c_str() + at) - 1, 0);
      continue;
    }
    // The depth is brought up to date before the test, so a word directly inside a bracket already
    // counts as one level deeper.
    open += (line[at] == '(') - (line[at] == ')');
    const std::string ahead = in_capitals(line.substr(at, 5));
    if (open <= deepest && ahead == " AND ") found.push_back({at, at + 4, false});
    if (open <= deepest && ahead.starts_with(" OR ")) found.push_back({at, at + 3, true});
  }
  return found;
}

// A long condition goes over several lines. Where AND and OR meet, brackets make it read from left to right.
void generator::rg2_breakup_line(const std::string& condition) {
  // `condition` must begin with "if " and end with " &": the outer brackets are set by these two,
  // right behind the first and just in front of the last character.
  std::string line = condition;
  constexpr std::size_t behind_if = 3;
  const std::vector<joint> joints = joints_of(line, 0);
  // joints[0] is read only while there are joints, so a condition with a single test is no special
  // case. The search stops at the first word that differs from the first one.
  const auto other = std::ranges::find_if(joints, [&](const joint& j) { return j.is_or != joints[0].is_or; });
  const bool mixed = other != joints.end();
  // "if a AND b OR c &" becomes "if (a AND b) OR (c )&". The inserts at the joint and behind "if"
  // go from right to left, because each one moves everything behind it and would make the later
  // positions wrong.
  if (mixed) {
    line.insert(other->behind + 1, "(");
    line.insert(other->at, ")");
    line.insert(behind_if, "(");
    line.insert(line.size() - 1, ")");
  }
  std::size_t from = 0;
  // The line is searched anew, as the brackets have shifted its joints. They have also put the
  // tests one level deeper, hence the 1: with 0 only the word between the two brackets would be
  // found.
  for (const joint& j : joints_of(line, mixed ? 1 : 0)) {
    // Breaks come behind the joining word, and the blank after it begins the next line. Only the
    // lines after the first are indented.
    emit((from ? "  " : "") + line.substr(from, j.behind - from) + "&");
    from = j.behind;
  }
  emit((from ? "  " : "") + line.substr(from));
}

// The word between two tests is kept with the first of them, so the link of the last test isn't
// written. The closing " &" leaves the statement open for what the condition decides, which the
// caller has to emit next.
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
  // The longer of the two columns sets the end, so code below the last named section is still
  // reached. A cell switches the section on or off, an empty one leaves it as it was, and lines
  // above the first named section belong to none. The cell must equal the number as text: "07"
  // isn't 7.
  for (int n = 1; n <= d.lines_between(code_section, code); ++n) {
    const std::string cell = trimmed(d.text(code_section, n));
    if (!cell.empty()) named = cell == number;
    if (!named) continue;
    std::string line = d.text(code, n);
    // A line copied out of a finished program brings its tag along. The tag, all in front of it
    // and the blanks behind it go; of a line with nothing but blanks, nothing is left.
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

// Turns the texts of the definition into the flags and page numbers that the rest goes by. It must
// run before read_selection and the make_code methods, and make_program needs several_companies
// from it in between.
void generator::read_definition() {
  wraps = !d.begins(report_field::wrap, 'N');
  doubles = d.begins(double_space, 'Y');
  gray = d.begins(gray_bar, 'Y');
  has_filters = !d.is_empty(filter_translation);
  exports = d.begins(report_field::exports, 'Y');
  // Other letters leave the type at its default, F.
  for (const char type : {'C', 'Q'})
    if (d.begins(report_field::export_type, type)) export_type = type;
  detail =
      d.text(report_field::detail).empty() ? "D" : in_capitals(d.text(report_field::detail).substr(0, 1));
  const std::string own = database_name(database);
  // A single company counts as several when it is another one than `database`, since it has to be
  // opened by name all the same. Capitals make no difference, and an empty cell means the own one.
  several_companies = d.lines(company) > 1 || (d.lines(company) == 1 && !d.text(company).empty() &&
                                               in_capitals(d.text(company)) != in_capitals(own));
  multiple = names_lines(d, {head_translation, translation, sort_translation, filter_translation,
                             filter_target_translation, from_translation, to_translation});
  // Pages count from 1, which leaves 0 to say that there is none. If several pages claim the foot
  // or the end, the last one has it.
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
    // The largest number on any one page or in the body row, not their sum: two on a subtotal and
    // three in the row give 3.
    hot_count = std::max(hot_count, hot);
  }
  int hot = 0;
  for (const masked_item& i : this->page.columns) hot += i.hot;
  hot_count = std::max(hot_count, hot);
  has_hot_spots = hot_count > 0;
  // An export has no headings, foot or closing page. This must come before read_page_totals, which
  // would otherwise give those pages totals of their own.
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
  // Without this a name that is told twice would get the same variable twice in page_totals.
  names.erase(std::unique(names.begin(), names.end()), names.end());
  for (const std::string& name : names) {
    bool begins_anew = false;
    // Let NV be printed by page 1 for customers, page 2 for months and page 3 at the end. Page 1
    // uses NV itself and resets it, so page 2 gets PAGE2_NV and page 3 gets ALL_NV.
    for (int p = 1; p <= pages(); ++p) {
      const subtotal_page& page = page_of(p);
      if (p == finish_page) continue;
      const bool names_it = counts_total(p, name), resets_all = controls_of(page) & page_control::resets_all;
      // Asks for begins_anew as the pages before have left it: the first page that resets a total
      // may still use the plain variable, and only those behind it need their own.
      if (names_it && (begins_anew || p == footer_page))
        page_totals.push_back({name, "PAGE" + std::to_string(p) + "_" + name, p});
      // The foot counts in its own variable, so printing a total there doesn't disturb the plain
      // one. Only a foot that resets everything does.
      if (p == footer_page)
        begins_anew |= resets_all;
      else if (!page.is_empty(break_translation))
        begins_anew |= names_it || resets_all;
    }
    // The closing page waits until all others are known, as one that stands behind it in the
    // definition may reset the total too.
    if (begins_anew && finish_page && names_total(page_of(finish_page), name))
      page_totals.push_back({name, "ALL_" + name, finish_page});
  }
}

// Whatever adds to a total must add to all of these, the plain variable first, or the pages with
// their own would show too little.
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

// The file that is gone through and the index that orders it.
void generator::read_selection() {
  // The automatic choice goes before the file that was picked by hand. A name that is neither a
  // known file nor fit to be a name in a program is dropped, since it would be written into one.
  file = data_lookup::plain(d.text(auto_select).empty() ? d.text(select_file) : d.text(auto_select));
  if (!lookup.has_file(file) && !is_program_name(file)) file.clear();
  read_own_amounts();
  const named_index told = index_of_text(d.text(select_index));
  // An index may be told with the file that it belongs to; without one it is an index of the
  // select file.
  index_file = told.file.empty() ? file : told.file;
  index = told.index;
  const auto is_words = [](const std::string& name) {
    return std::all_of(name.begin(), name.end(), [](char c) { return is_word_char(c) || c == ' '; });
  };
  // Both go into the program as they stand, so only word characters and blanks may pass. If either
  // has others, the order falls back to the select file with no index told.
  if (!is_words(index) || !is_words(index_file)) {
    index.clear();
    index_file = file;
  }
  if (index_file != file) path = lookup.path_between(index_file, file);
  const record_ptr opened = open_index(database, {index_file, index});
  // Without the index nothing is known of its segments: has_subfield and repeats stay false.
  if (!opened) return;
  const index_segment* segments = index_of(opened.get()).segments;
  first_segment = segments[0].type & segment_type::kind;
  // There are at most 16 segments, and one of length 0 ends them earlier.
  for (int n = 0; n < 16 && segments[n].length; ++n) {
    has_subfield |= (segments[n].type & segment_type::kind) == segment_type::sub_number;
    repeats |= segments[n].type & (segment_type::each_occurrence | segment_type::each_word);
  }
  // An index that tells the line of each entry has one entry for each line, so a record with three
  // lines turns up three times.
  repeats |= has_subfield;
}

// The record that a text names, as program text; empty: it names none. Two customers or employees may have
// the same name, and two items the same description.
static std::string named_record(const std::string& text) {
  // The text must be a single reference from its first character to its last. "$NAME OF CUSTOMER$
  // + 1" isn't one, and no record can be looked up by it.
  if (!text.starts_with('$') || script_match_pair(text.c_str()) != std::ssize(text)) return "";
  const std::size_t last_step = text.rfind("->");
  // Only the last step of a path says what is shown. The closing "$" stays on, which is why the
  // description is compared with it.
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
      // The four columns are filled up to line n first, so that the new segment stands in the same
      // line of each. Index n, counted from 0, is the place right behind line n, counted from 1.
      d.items[field].resize(std::max(d.lines(field), n));
      d.items[field].insert(d.items[field].begin() + n, text);
    }
  }
  for (subtotal_page& page : d.pages)
    for (std::string& test : page.items[break_translation]) {
      // The test has to follow the sort order above. CHANGED($NAME OF CUSTOMER$) becomes
      // CHANGED(find_dma($NAME OF CUSTOMER$)), or in several companies compares the name, a bar
      // and the code as one text.
      const std::string name = changing_data(test), record = named_record(name);
      if (record.empty()) continue;
      test = "CHANGED(" + (several_companies ? name + " + \"|\" + " + code_of(record) : record) + ")";
    }
}

// A quotient of whole numbers would lose its rest.
std::string with_fractions(std::string text) {
  for (std::size_t at = 0; (at = find_outside(text, "/", at)) != npos;) {
    text.insert(at, "* 1.0 ");
    // "A / B" has become "A * 1.0 / B". The search goes on behind the slash, or it would find the
    // same one for ever.
    at += std::strlen("* 1.0 /");
  }
  return text;
}

// 5 percent of an invoice are whole cents: a column adds up to its total as it is printed.
static std::string in_whole_cents(const std::string& text) { return "rounded(" + with_fractions(text) + ")"; }

// TAX OF NV * 100 / TOTAL OF NV; "TOTAL OF NV / 100" is how whole dollars were told, without their cents.
static bool divides_by_data(const std::string& text) {
  const std::size_t sign = find_outside(text, "/");
  // Looks at the first slash only. In "NV / 100" the first digit is also the first character
  // behind the blanks, so it divides by a number; "TAX / NV" has no digit there and divides by
  // data.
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
  // The type of the variable must change along with the text: 6 for what is rounded to whole
  // cents, 8 for what keeps its fractions.
  const auto put = [&](int n, const std::string& text, const char* type) {
    d.put(translation, n, text);
    d.put(variable, n, type);
  };
  for (int n = 1; n <= d.lines(translation); ++n) {
    const std::string& text = d.text(translation, n);
    const std::string& shape = d.text(mask, n);
    const bool is_real = d.text(variable, n) == "7" || d.text(variable, n) == "8",
               divides = find_outside(d.text(data, n), "/") != npos;
    // Amounts are rounded when they are real or divided, whole numbers only when data divides
    // them. NV / 100 under "#,###" thus stays a whole division, 12345 giving 123, while under
    // "###.#" it keeps its fraction.
    if ((is_amount(shape, text) && (is_real || divides)) ||
        (!text.empty() && is_whole(shape, text) && divides_by_data(d.text(data, n))))
      put(n, in_whole_cents(text), "6");
    else if (divides && shape.find(".#") != npos && !is_statement(text))
      put(n, with_fractions(text), "8");
  }
  for (subtotal_page& page : d.pages)
    for (int n = 1; n <= page.lines(item_data); ++n) {
      const std::string &text = page.text(item_translation, n), &shape = page.text(item_mask, n);
      // An amount on a subtotal is rounded if it is added to a further total or divided by data;
      // others are left as they are.
      const bool is_added = is_amount(shape, text) &&
                            (!page.text(item_total, n).empty() || divides_by_data(page.text(item_data, n)));
      if ((is_added || is_whole(shape, text)) && is_reckoned(text) && !is_of_date(text))
        page.put(item_translation, n, in_whole_cents(text));
    }
  for (int n = 1; n <= d.lines(head_data); ++n) {
    const std::string &text = d.text(head_translation, n), &shape = d.text(head_mask, n);
    // A heading with several values is one text with commas, which can't be rounded as a whole.
    // with_headings_parted has parted them before this is called from make_program.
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
      // A statement can't stand inside a function call, so it keeps its mask. Words around the
      // number stay: "Tel. (###) ###-####" becomes "Tel. ~".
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
  // Goes from the name of a total to the data of its column. As the lines are gone through once, a
  // name found there is followed further only if its own line comes later.
  for (int n = 1; n <= d.lines(total) && is_program_name(text); ++n)
    if (in_capitals(trimmed(d.text(total, n))) == in_capitals(text)) text = trimmed(d.text(data, n));
  const std::string marked = mark_references(words, text);
  if (!marked.starts_with('$') || script_match_pair(marked.c_str()) != std::ssize(marked)) return "";
  data_words quiet = words;
  return translate(quiet, marked).mask;
}

// "Printed on ~" shows a date, not the number of its day. ##/##/#### is how people write its picture.
static std::string shape_of_day(std::string shape, const std::string& usual) {
  // The order matters: the shorter picture is also found within the longer one, and would leave
  // its last two signs standing. Only the first that fits is replaced.
  const std::pair<std::string_view, std::string> written[] = {
      {"##/##/####", "' /  /   '"}, {"##/##/##", "' /  / '"}, {"~", usual}};
  for (const auto& [signs, picture] : written)
    if (const std::size_t at = shape.find(signs); at != npos) return shape.replace(at, signs.size(), picture);
  return shape;
}

// Files for banks have the digits of a date alone: 12312026, or 123126. Empty: that isn't asked for.
static std::string digits_of_day(const std::string& day, const std::string& shape) {
  const std::string digits = "stodt(" + day + ")";
  if (!day.starts_with('$')) return "";
  // Of 12312026, [1;4] is 1231 and [7;2] is 26, which gives 123126.
  return shape == "########" ? digits : shape == "######" ? digits + "[1;4] + " + digits + "[7;2]" : "";
}

// Of an invoice's quantities, which are stored with their point, "###^##" would show hundredths: 0.10 for 10.
static std::string with_stored_point(std::string shape) {
  const std::vector<mask_field> fields = fields_of(shape);
  // With several fields there is no telling which one is meant, so the mask stays. If there is no
  // "^", `point` is npos and fails the next test as well.
  if (fields.size() != 1) return shape;
  const std::size_t point = shape.find('^', fields[0].at);
  if (point < fields[0].at + fields[0].length) shape[point] = '.';
  return shape;
}

static void fit_masks(report_definition& d, const data_words& words) {
  const auto settle = [&](report_fields& in, int data_field, int shape_field) {
    for (int n = 1; n <= in.lines(shape_field); ++n) {
      const std::string usual = usual_shape(words, d, in.text(data_field, n)), told = in.text(shape_field, n);
      const bool is_day = usual.starts_with("' /");
      // data_field + 1 is the translation. Of the head, the columns and the subtotals' items alike
      // it must directly follow the data in the list of fields.
      const std::string digits = is_day ? digits_of_day(in.text(data_field + 1, n), told) : "";
      if (!digits.empty()) {
        in.put(data_field + 1, n, digits);
        // The new mask is as long as the old one, its two quotes included: "########" becomes six
        // blanks in quotes, and the columns beside it don't move.
        in.put(shape_field, n, "'" + std::string(told.size() - 2, ' ') + "'");
        if (data_field == data) in.put(variable, n, "910");  // a text of ten
      } else if (is_day) {
        in.put(shape_field, n, shape_of_day(told, usual));
      } else if (usual.find(".#") != npos) {
        in.put(shape_field, n, with_stored_point(told));
      }
    }
  };
  settle(d, head_data, head_mask);
  settle(d, data, mask);
  for (subtotal_page& page : d.pages) settle(page, item_data, item_mask);
}

// The values of a heading's item are fitted as if each stood there alone.
static void with_headings_parted(report_definition& d, const std::function<void()>& fit) {
  // `fit` sees a definition whose head has one line for each value. It works on the columns and
  // subtotals too, so it is called once, and it must neither add nor remove lines of the head:
  // they are put together again by counting.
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

// program_version looks for this very text. Reworded, it would make every program filed so far
// count as version 0.
constexpr const char* version_mark = "! Made by the report designer, version ";

std::vector<std::string> make_program(const report_definition& told, const data_lookup& lookup,
                                      int database) {
  // All that follows rewrites this copy; the caller's definition stays as the user wrote it.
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
  // `g` refers to `d` and doesn't copy it, so what tell_records_apart adds below is seen by the
  // later steps. The layout, however, is made here and for good.
  generator g{d, lookup, database, lay_out_page(d)};
  g.emit(version_mark + std::to_string(generator_version));
  g.read_definition();
  tell_records_apart(d, g.several_companies);
  g.read_selection();
  // The order is fixed: the first part decides how the main loop passes over records and lines,
  // and the other two go by that.
  g.make_code1();
  g.make_code2();
  g.make_code3();
  return std::move(g.lines);
}

void name_own_company(report_definition& d, int database) {
  const auto opens_companies = [](const std::string& line) { return line.find("db_id == ") != npos; };
  // A report that already opens companies, by a list or in its listing, is left alone. Otherwise
  // the one name is overwritten, even if it was another company's.
  if (d.lines(company) > 1 || std::ranges::any_of(d.items[listing], opens_companies)) return;
  d.put(company, 1, database_name(database));
  d.put(dot, 1, "{{b=dot_green,h1,v1,w=.115}}");
}

int program_version(const std::string& program) {
  // The last mark counts: the definition stands in front of the program, and its texts might hold
  // the same words. The number ends at the first character that is no digit.
  const std::size_t mark = program.rfind(version_mark);
  return mark == npos ? 0 : std::atoi(program.c_str() + mark + std::strlen(version_mark));
}

std::string with_current_program(const std::string& file, int database) {
  report_definition d;
  std::string told;
  // Every way out before the last line gives back the file as it was. The version is asked first,
  // so that a current report is neither read nor made anew.
  if (program_version(file) >= generator_version || is_changed_by_hand(file) ||
      !read_definition(file, d, &told))
    return file;
  const script_names own;
  const data_lookup lookup = read_lookup(database);
  name_own_company(d, database);
  show_amounts_with_point(d, lookup, database);
  settle_subtotals(d, lookup);
  print_asked_as_typed(d);
  // Any message from here means that the definition can't be resolved now, and the old program is
  // kept.
  if (!resolve_definition(d, lookup, database).empty()) return file;
  const std::string renewed = definition_text(d) + program_text(make_program(d, lookup, database));
  // Compiled only to learn whether it can be. The result is freed at once, and its pointer then
  // serves as no more than yes or no.
  zex_program* const program = zex_compile(renewed.c_str(), told.data(), 0);
  zex_free(program);
  return program ? renewed : file;
}

// The filters, the subtotals and what they print, the heading of a page, and the launch screen.
#include <cstring>
#include <set>

#include "amounts.h"
#include "generator.h"
#include "references.h"
#include "textops/textops.h"

using namespace report_field;
// Turns a report definition into the text of a report program, section by section, by appending
// lines through emit. make_code3 sets the order: record filter, tests of headings and subtotals, a
// section for each page, the page header, the launch screen. The tests call print_ghead and
// print_subtot sections by page number, so the names built in the tests and in head_of_page must
// agree. A page_section takes a copy of its page through totals, values, rows and resets, in that
// order, because each step uses what the one before has left. Freeform code from the definition is
// let in at numbered places between them.
constexpr auto npos = std::string::npos;

static std::string number(std::int64_t n) { return std::to_string(n); }
static std::string two_digits(int n) { return (n < 10 ? "0" : "") + number(n); }

// Conditions -----------------------------------------------------------------------------------------------

static bool is_negated(const std::string& sign) { return sign.starts_with('#') || sign.starts_with('"'); }
// The "$" stands first or second: "$" itself, or "#$" and "\"$" for the negated forms.
static bool asks_for_part(const std::string& sign) {
  return sign.starts_with('$') || (sign.size() > 1 && sign[1] == '$');
}

// Nothing but a comparison can stand there.
static std::string known_sign(std::string told) {
  // Spaces go first, so that "< =" is known as "<=".
  std::erase(told, ' ');
  for (const char* sign : {"=", "==", "#", "<", ">", "<=", ">=", "$", "#$", "\"$"})
    if (told == sign) return told;
  // Anything unknown becomes the empty sign, which callers take as "no comparison": the data is
  // then tested by itself.
  return "";
}

static std::string known_link(const std::string& told) {
  // Case and outer spaces don't matter: " or " gives "OR". Any other text gives an empty link,
  // which ends a group of filters but counts as AND in a subtotal's condition.
  const std::string link = trimmed(in_capitals(told));
  return link == "AND" || link == "OR" ? link : "";
}

static std::string part_test(const std::string& a, const std::string& b, const char* sign) {
  // With "#" the test holds when b is found in a, with "==" when it isn't.
  return "instr(" + a + "," + b + ") " + sign + " 0";
}

// Without a value "=" asks for what is empty, or 0.
static std::string filter_test(const std::string& a, const std::string& sign, const std::string& value) {
  // An empty value is written as an empty text in the program, since the comparison needs
  // something on its right side.
  const std::string b = value.empty() ? "\"\"" : value;
  // Must come before the plain comparison, as "$" and its kin are no operators there. "#$" on a
  // and b gives "instr(a,b) == 0", and "$" gives "instr(a,b) # 0".
  if (asks_for_part(sign)) return part_test(a, b, is_negated(sign) ? "==" : "#");
  if (sign.empty()) return a + " # 0";
  // A single "=" is written as "=="; the other signs go through as they are.
  return a + " " + (sign == "=" ? "==" : sign) + " " + b;
}

// A code is BAKER, and a city Marlow: whoever types "baker" or "marlow" means them.
std::string generator::comparison(std::string a, const std::string& sign, std::string b) const {
  // Both sides must be texts, or neither is changed: putting one side alone in capitals would make
  // equal values differ. An empty b stays empty, so that filter_test still sees that there is no
  // value.
  if (!b.empty() && type_of(database, a) == a_text && type_of(database, b) == a_text) {
    // Asked before the loop, because it looks at the bare a and the loop wraps it.
    const bool in_order = sign.find_first_of("<>") != npos && is_number_of_record(a);
    for (std::string* const side : {&a, &b}) {
      *side = "capitals(" + *side + ")";
      // Wraps what the line before has made, on both sides alike: value_order(capitals(a)) <
      // value_order(capitals(b)).
      if (in_order) *side = "value_order(" + *side + ")";
    }
  }
  return filter_test(a, sign, b);
}

// A lot that nobody has tested neither germinates below 85 %, nor is it free of weeds. Without a value "="
// finds it.
std::string generator::test_of_filter(int n, const std::string& sign) const {
  const std::string target = rewrite_multi_refs(d.text(filter_target_translation, n)),
                    test = comparison(rewrite_multi_refs(d.text(filter_translation, n)), sign, target);
  // Only a positive comparison with a given value needs the further check. A negated one, one
  // without a target and a bare one must still be able to find records that have no value.
  const bool needs_value = !sign.empty() && !is_negated(sign) && !target.empty();
  // told_if is asked only where the check is wanted; if it gives nothing, the plain test is
  // returned. Otherwise the result is like "(x # 0 and a < 85)", in brackets so that it can be
  // joined to others by OR.
  const std::string has_value = needs_value ? told_if({lookup, database, file}, d.text(filter_data, n)) : "";
  return has_value.empty() ? test : "(" + rewrite_multi_refs(has_value) + " # 0 and " + test + ")";
}

// Of "a # b" and of "a lacks b"; empty for all others.
std::string generator::opposite_test(int n) const {
  const std::string sign = known_sign(d.text(filter_operator, n));
  // An empty target is left out as well: "# nothing" asks whether there is a value at all.
  if (!is_negated(sign) || d.text(filter_target_translation, n).empty()) return "";
  // "#" turns into "==", and both "#$" and "\"$" into "$". As these signs aren't negated,
  // test_of_filter may add its check that a value exists.
  return test_of_filter(n, asks_for_part(sign) ? "$" : "==");
}

// A test whose value is left empty on the launch screen leaves nothing out. Of "the typed customer or the
// typed salesman" the other one decides then; only when all are empty everything passes.
static void pass_unanswered(std::vector<condition_line>& tests) {
  // Each turn takes one run of tests joined by OR, from "from" up to but not including "end". Of
  // "a OR b AND c" the first run is a and b, the second is c.
  for (auto from = tests.begin(), end = from; from != tests.end(); from = end) {
    while (end != tests.end() && end->link == "OR") ++end;
    // The test behind the last OR carries another link or none, yet it belongs to the run.
    if (end != tests.end()) ++end;
    const bool stands_alone = end - from == 1;
    // True when all tests of the run are unanswered. A test that asks for nothing adds "1 = 0", so
    // a run with a fixed test never passes merely because the typed ones are empty.
    std::string all_empty;
    for (auto test = from; test != end; ++test)
      all_empty +=
          (test == from ? "" : " and ") + (test->asked.empty() ? "1 = 0" : "left_open(" + test->asked + ")");
    // Alone, a test on x becomes "(left_open(x) or test)". Of two on x and y the first becomes
    // "(left_open(x) and left_open(y) or left_open(x) = 0 and test)", which relies on "and"
    // binding before "or". So an empty x can't let a record through while y is answered.
    for (auto test = from; test != end; ++test)
      if (!test->asked.empty())
        test->test = "(" + all_empty + " or " +
                     (stands_alone ? "" : "left_open(" + test->asked + ") = 0 and ") + test->test + ")";
  }
}

// Each group of tests decides alone: a record must pass all of them.
void generator::write_filters() {
  // Without filters there is no test_filter section at all, not even an empty one.
  if (!has_filters) return;
  emit({"", "test_filter:"});
  write_freeform_section(33);
  std::vector<condition_line> group;
  // Counts back to the last filter that has a test. The end of the final group depends on it, so
  // trailing lines that hold only a link mustn't count.
  int last = d.lines_between(filter_data, filter_link);
  while (last && d.text(filter_translation, last).empty()) --last;
  for (int n = 1; n <= last; ++n) {
    if (d.text(filter_translation, n).empty()) continue;
    const std::string sign = known_sign(d.text(filter_operator, n));
    std::string link = known_link(d.text(filter_link, n));
    const bool by_lines = pass == filter_pass::lines || pass == filter_pass::by_filters;
    // In these two passes a link behind the last filter is dropped, so that the group ends in the
    // branch of its own pass below, with the values that belong to it.
    if (n == last && by_lines) link.clear();
    // Alone it asks for what is there: a text is, though it may count as 0.
    const std::string test = sign.empty()
                                 ? filter_test(rewrite_multi_refs(d.text(filter_translation, n)), "#", "")
                                 : test_of_filter(n, sign);
    // A filter listed in unlike_filters is replaced by a question to no_line, numbered by its
    // place in that list from 1. With filters 3 and 5 in the list, filter 5 becomes "no_line(2) =
    // 1".
    const auto unlike = std::ranges::find(unlike_filters, n);
    // The third part is what the launch screen asks for. It stays empty for a filter without a
    // sign, so pass_unanswered never lets such a test go.
    group.push_back({unlike == unlike_filters.end()
                         ? test
                         : "no_line(" + number(unlike - unlike_filters.begin() + 1) + ") = 1",
                     link, sign.empty() ? "" : asked_field(d.text(filter_target_translation, n))});
    // A link joins this filter to the next, so the group stays open. A filter without a link, or
    // the last one, closes it.
    if (!link.empty() && n < last) continue;
    pass_unanswered(group);
    write_condition(group);
    // Only the last filter can still have a link here. A record that meets the condition returns
    // with 0; one that doesn't goes on with 1 into freeform section 34, which can still decide
    // otherwise.
    if (!link.empty()) {
      emit({"  reject_data = 0: return", "reject_data = 1"});
    } else if (pass == filter_pass::none) {
      // The endings differ in the values they leave in reject_data, for a met and an unmet
      // condition: 2 and 1 here, 0 and 2 for by_filters, 0 and -1 for lines, 0 and 1 in the
      // remaining case.
      emit("  reject_data = 2 else reject_data = 1: return");
    } else if (pass == filter_pass::by_filters) {
      emit("  reject_data = 0 else reject_data = 2: return");
    } else if (pass == filter_pass::lines) {
      emit("  reject_data = 0 else reject_data = -1: return");
    } else {
      emit("  reject_data = 0 else reject_data = 1: return");
    }
    group.clear();
  }
  write_freeform_section(34);
  emit("return");
}

// Behind an OR the rest of a condition may not be asked; its CHANGED must still see each record.
static std::string unasked_changes(const subtotal_page& page, bool multiple) {
  std::string line;
  bool behind_or = false;
  for (int n = 1; n <= page.lines_between(break_data, break_link); ++n) {
    // CHANGED may stand on either side of the comparison, so both are looked through.
    for (const int field : {break_translation, target_translation}) {
      const std::string text = multiple ? rewrite_multi_refs(page.text(field, n)) : page.text(field, n);
      if (behind_or && find_outside(in_capitals(text), "CHANGED(") != npos) line += "  " + text + ":";
    }
    // Set only after the line itself was handled, and never taken back: of "a OR CHANGED(b)" just
    // the second line is collected, as "  CHANGED(b):".
    behind_or |= known_link(page.text(break_link, n)) == "OR";
  }
  return line;
}

static int depth_of(const report_definition& d, const subtotal_page& page) {
  // The deepest condition counts for the whole page; 0 means that none of its conditions belongs
  // to a group.
  int deepest = 0;
  for (const std::string& text : page.items[break_translation])
    deepest = std::max(deepest, depth_of(d, text));
  return deepest;
}

// In a report by month and customer, the customer's group ends with the month too, though the next month may
// begin with him.
std::string generator::with_outer_groups(std::string test) const {
  // Depth 1 is the outermost group. A text of depth 0 belongs to none, and as no depth is below
  // that, it comes back unchanged.
  const int own = depth_of(d, test);
  std::vector<std::string> outer;
  for (const subtotal_page& page : d.pages)
    for (const std::string& text : page.items[break_translation])
      if (const int depth = depth_of(d, text); depth && depth < own && !std::ranges::count(outer, text))
        outer.push_back(text);
  // The terms are added up, so the sum is other than 0 as soon as one of the groups changes. That
  // is why write_page_tests leaves out conditions with a comparison: the added terms would change
  // the compared value.
  for (const std::string& text : outer) test += " + " + text;
  return test;
}

// The customer's subtotal stands above that of the month, and his heading below the month's, in whichever
// order they were laid out.
std::vector<int> generator::pages_by_depth(bool headings) const {
  std::vector<int> order, nested;
  for (int p = 1; p <= pages(); ++p) {
    const bool is_heading = std::ranges::count(heading_pages, p) != 0;
    // Foot and finish page have sections of their own and aren't called from the group tests, so
    // they appear in neither list.
    if (is_heading != headings || p == footer_page || p == finish_page) continue;
    order.push_back(p);
    if (depth_of(d, page_of(p))) nested.push_back(p);
  }
  // Headings go from the outer group to the inner, subtotals the other way round. The sort is
  // stable, so pages of equal depth keep the order in which they were laid out.
  std::ranges::stable_sort(nested, {}, [&](int p) { return depth_of(d, page_of(p)) * (headings ? 1 : -1); });
  auto next = nested.begin();
  // The sorted pages are dealt out to the places that grouped pages held, so a page without a
  // group stays where it was. Subtotals 1, 2 and 3 with depths 1, 0 and 2 come out as 3, 2, 1.
  for (int& p : order)
    if (depth_of(d, page_of(p))) p = *next++;
  return order;
}

static bool has_condition(const subtotal_page& page) {
  // True when some condition asks for more than a change of group, such as a least sum. Such a
  // page may stay unprinted at the end of its group.
  return !std::ranges::all_of(page.items[break_translation],
                              [](const std::string& text) { return text.empty() || asks_for_change(text); });
}

// Vendors that were paid 600.00 or more: with totals only, the innermost groups are the rows.
int generator::page_of_chosen_groups() const {
  std::vector<int> groups = pages_by_depth(false);
  // Pages without any condition are taken out first, so that groups[0] is the first that is
  // tested.
  std::erase_if(groups, [&](int p) { return page_of(p).is_empty(break_translation); });
  if (detail != "S" || groups.empty() || !has_condition(page_of(groups[0]))) return 0;
  // The list begins with the deepest group, so comparing it with the second is enough. Two pages
  // of the same depth give 0, since neither alone makes the rows.
  const bool is_innermost =
      groups.size() == 1 || depth_of(d, page_of(groups[0])) > depth_of(d, page_of(groups[1]));
  return is_innermost ? groups[0] : 0;
}

static bool has_column(const report_definition& d, const std::string& total_name) {
  // Names in the column are compared without their outer spaces, so " sum " counts as "sum".
  return std::ranges::any_of(d.items[total],
                             [&](const std::string& told) { return trimmed(told) == total_name; });
}

// Whether the page must know what its group has come to.
bool generator::counts_total(int p, const std::string& name) const {
  // For the chosen groups a total counts even if the page doesn't name it, as long as a column
  // adds to it.
  return names_total(page_of(p), name) || (p == chosen_groups && has_column(d, name));
}

// The totals below the chosen groups are those of the groups that stand there: what one that isn't printed
// has added to them goes again.
std::vector<std::string> generator::sums_below_groups() const {
  // A set, since several pages may name the same total; each sum must be kept and put back once.
  std::set<std::string> all;
  for (int p = 1; chosen_groups && p <= pages(); ++p) {
    // Skipped are the foot, the headings and the chosen page itself, whose own totals begin anew
    // with each group anyway.
    if (p == footer_page || p == chosen_groups || std::ranges::count(heading_pages, p)) continue;
    for (const std::string& name : total_names())
      if (has_column(d, name) && names_total(page_of(p), name)) all.insert(with_page_totals(name, p));
  }
  return {all.begin(), all.end()};
}

std::string kept_sum(const std::string& sum) { return "KEPT_" + sum; }

void generator::keep_sum(const std::string& sum) {
  // Runs when a chosen group is printed, so the copy holds what the sum was after the last group
  // that stands on the paper.
  emit(kept_sum(sum) + " = " + sum);
  for (const std::string& name : counted_by(sum)) emit("keep_met(" + name + ",1)");
}

void generator::leave_out_group() {
  // The counterpart of keep_sum, and it must go through the same sums. If a sum was 1000 after the
  // last printed group and an unprinted one added 300, it goes back to 1000.
  for (const std::string& sum : sums_below_groups()) {
    emit(sum + " = " + kept_sum(sum));
    for (const std::string& name : counted_by(sum)) emit("keep_met(" + name + ",0)");
  }
}

// A subtotal that is only printed for large sums begins anew for each group all the same.
void generator::end_unprinted_group(int p) {
  const subtotal_page& page = page_of(p);
  std::string ends;
  for (const std::string& text : page.items[break_translation])
    if (asks_for_change(text)) ends += (ends.empty() ? "" : " + ") + with_outer_groups(text);
  // Without a test of change there is no group to end, and without a further condition the page is
  // printed at each end, where reset_totals does the work.
  if (ends.empty() || !has_condition(page)) return;
  // The resets are emitted as usual, then taken off the end of lines again and joined with ": ",
  // because all of them must hang on one "if".
  const std::size_t before = lines.size();
  if (p == chosen_groups) leave_out_group();
  for (const std::string& name : total_names())
    if (counts_total(p, name)) reset_total(with_page_totals(name, p));
  std::string resets;
  for (std::size_t n = before; n < lines.size(); ++n) resets += (n > before ? ": " : "") + lines[n];
  lines.resize(before);
  // Stands behind the call that prints, so it also runs for a printed group. That does no harm
  // there: keep_sum has just stored the same sums, and the page's totals have done their work.
  if (!resets.empty()) emit({"if " + (multiple ? rewrite_multi_refs(ends) : ends) + " # 0 &", "  " + resets});
}

void generator::write_page_tests(bool headings) {
  emit({"", headings ? "test_gheadings:" : "test_subtots:"});
  write_freeform_section(headings ? 35 : 37);
  for (const int p : pages_by_depth(headings)) {
    const subtotal_page& tested = page_of(p);
    std::vector<condition_line> tests;
    for (int n = 1; n <= tested.lines_between(break_data, break_link); ++n) {
      const std::string sign = known_sign(tested.text(break_operator, n));
      // The names of totals are replaced first, then the outer groups are added, and last the
      // references are rewritten, so that the added texts are rewritten too.
      const auto read = [&](int field) {
        std::string text = with_page_totals(tested.text(field, n), p);
        if (field == break_translation && sign.empty()) text = with_outer_groups(text);
        return multiple ? rewrite_multi_refs(text) : text;
      };
      if (read(break_translation).empty()) continue;
      // A missing or unknown link counts as AND, so all lines of a page make one condition.
      const std::string link = known_link(tested.text(break_link, n));
      tests.push_back(
          {comparison(read(break_translation), sign, read(target_translation)), link.empty() ? "AND" : link});
    }
    if (tests.empty()) continue;
    write_condition(tests);
    // Belongs to the branch taken when the condition holds, as that is where an OR may have cut it
    // short. The " &" carries the line on to the call below.
    if (const std::string changes = unasked_changes(tested, multiple); !changes.empty()) emit(changes + " &");
    emit((headings ? "  call print_ghead" : "  call print_subtot") + number(p));
    // Must follow the call: put before it, the totals would be cleared before they are printed.
    end_unprinted_group(p);
  }
  write_freeform_section(headings ? 36 : 38);
  emit("return");
}

// Subtotals ------------------------------------------------------------------------------------------------

// The program's section, and that of the freeform code in it.
static std::pair<std::string, int> head_of_page(const generator& g, int p) {
  if (p == g.footer_page) return {"footer:", 39};
  if (p == g.finish_page) return {"finish:", 40};
  const bool heading = std::ranges::count(g.heading_pages, p) != 0;
  // Page 3 as a heading gives "print_ghead3:" and freeform section 103, as a subtotal
  // "print_subtot3:" and 203. The label must match the call in write_page_tests.
  return {(heading ? "print_ghead" : "print_subtot") + number(p) + ":", (heading ? 100 : 200) + p};
}

// What a page prints: the values of its items, as program text.
static std::vector<std::string> item_values(const generator& g, const subtotal_page& page,
                                            const masked_line& line, const std::vector<int>& links) {
  // One value for each field of the line, in the same order. A hot item is taken from hot_var by
  // its place in links, so write_values must have filled that list before.
  std::vector<std::string> values;
  for (const masked_line::value_place& f : line.fields) {
    const std::string& text = page.text(item_translation, f.item);
    if (f.link)
      values.push_back("hot_var(" + number(std::ranges::find(links, f.item) - links.begin() + 1) + ")");
    else if (f.further || text.empty())
      values.push_back("\"\"");
    else
      values.push_back(data_as_printed({g.lookup, g.database, g.file}, g.d, page.text(item_data, f.item),
                                       page.text(item_mask, f.item),
                                       g.multiple ? rewrite_multi_refs(text) : text));
  }
  return values;
}

static void add_to_total(generator& g, const subtotal_page& page, int item) {
  // An item counts only if its total is a usable name and it has a value. It is added to each sum
  // kept under that name, not just to one.
  const std::string name = trimmed(page.text(item_total, item));
  if (!is_program_name(name) || page.text(item_translation, item).empty()) return;
  for (const std::string& sum : g.sums_of(name))
    g.emit(sum + " = " + sum + " + " + page.text(item_translation, item));
}

static int printed_rows(const subtotal_page& page) {
  int rows = 0;
  // What counts is the highest row, not the number of items: items on rows 1 and 3 with a line
  // before them take 4 rows. A statement without a row prints nothing and is left out.
  for (int n = 1; n <= page.lines(item_data); ++n)
    if (!is_statement(page.text(item_translation, n)) || !page.text(item_row, n).empty())
      rows = std::max({rows, page.number(item_row, n), 1});
  const std::uint32_t controls = controls_of(page);
  return rows + !!(controls & page_control::line_before) + !!(controls & page_control::line_after);
}

static int foot_rows(const generator& g) {
  return g.footer_page ? printed_rows(g.page_of(g.footer_page)) : 0;
}

// A page that has no room for a record between its heading and its foot has the usual rows.
int generator::length() const {
  constexpr int usual = 66;
  const int told = d.number(page_length);
  // At least one row must remain for a record. With the body beginning at row 6 and a foot of 2
  // rows, a told length of 8 is taken and 7 gives 66.
  return told >= page.first_body_row + foot_rows(*this) ? told : usual;
}

// On a short page, or when it has many rows, the foot begins further up than it is told to.
int generator::body_length() const {
  constexpr int usual_foot = 59;
  // A told foot line counts only if it lies below the first body row; the body ends one row above
  // it. With nothing told, a length of 40 and a foot of 3 rows, last is 58 and room 37, so the
  // body ends at 37.
  const int told = d.number(footer_line), last = (told > page.first_body_row ? told : usual_foot) - 1;
  const int room = length() - foot_rows(*this);
  return room > 0 ? std::min(last, room) : last;
}

void generator::keep_together(int rows, const std::string& when) {
  const int body = body_length() - page.first_body_row + 1;
  // Moves _ROW to the end of the body when the rows no longer fit. More rows than a whole body
  // holds are left alone, since a new page wouldn't have room for them either.
  if (rows <= body) emit("if " + when + "_ROW + " + number(rows) + " > _BODYLENGTH _ROW = _BODYLENGTH");
}

static bool may_go_on_below(const generator& g, const subtotal_page& page) {
  return g.wraps && std::ranges::any_of(page.items[item_mask], [](const std::string& mask) {
           return std::ranges::any_of(fields_of(mask), &mask_field::wraps);
         });
}

// A group's heading, those of the groups within it, and the first record. A long name takes a further row.
void generator::keep_heading_with_record(int p) {
  const std::vector<int> headings = pages_by_depth(true);
  // Starts at 1 for the record. The headings run from outer to inner, so counting from p on takes
  // in those within it. Two rows for the month and one for the customer that may wrap give 1 + 2 +
  // 1 + 1 = 5.
  int rows = 1;
  for (auto inner = std::ranges::find(headings, p); inner != headings.end(); ++inner)
    rows += printed_rows(page_of(*inner)) + may_go_on_below(*this, page_of(*inner));
  keep_together(rows);
}

namespace {

bool reads_old(const std::string& text) { return find_outside(in_capitals(text), "OLD(") != npos; }

// The program's section that prints a page, from its beginning to its end.
struct page_section {
  // Works on a copy of the page, as the texts are changed here and in write_values while the
  // definition must stay as it is for the other pages.
  page_section(generator& of, int number) : g(of), p(number), page(of.page_of(number)) {
    for (std::string& text : page.items[item_translation]) text = g.with_page_totals(text, p);
  }
  void move_paper(std::uint32_t by_line, std::uint32_t by_page) const;
  void write_values();
  void write_link(int item, bool old);
  void print_rows();
  void reset_totals() const;

  // Members are initialised in the order in which they stand: controls, prints and old_link read
  // g, p and page, so those three must stay above them.
  generator& g;
  int p;
  subtotal_page page;
  std::uint32_t controls = controls_of(page);
  // With detail "T" only the finish page is printed. The other sections are still written, because
  // they add to the totals and reset them.
  bool prints = g.detail != "T" || p == g.finish_page;
  std::vector<int> links = {};    // items that lead to a record: the first is hot_var(1)
  int old_link = links_before();  // read before the next record comes: all pages share their list
  // reset_totals searches this for names of totals, so it is filled even when the page isn't
  // printed.
  std::string printed = {};       // all that the page prints, as program text

 private:
  int links_before() const;
};

int page_section::links_before() const {
  // Counts the links to old records on all earlier pages. If page 1 has two, the first on page 2
  // reads ofd_str(3).
  int count = 0;
  for (int before = 1; before < p; ++before) {
    const subtotal_page& other = g.page_of(before);
    for (int n = 1; n <= other.lines(item_data); ++n)
      count += subtotal_item(g.d, other, n).hot && reads_old(other.text(item_translation, n));
  }
  return count;
}

void page_section::move_paper(std::uint32_t by_line, std::uint32_t by_page) const {
  // If both controls are set, the line wins and no new page is begun.
  if (prints && controls & by_line)
    g.emit("linefeed(1)");
  else if (prints && controls & by_page)
    g.emit("formfeed(1)");
}

// Statements run first. What one decides on is printed in its place.
void page_section::write_values() {
  for (int n = 1; n <= page.lines(item_data); ++n) {
    const std::string text =
        g.multiple ? rewrite_multi_refs(page.text(item_translation, n)) : page.text(item_translation, n);
    // Without a row a statement is only run. With one, its result goes into a text variable such
    // as page2_str3, whose name takes the statement's place in the copy, so print_rows treats it
    // like any other item.
    if (is_statement(text) && page.text(item_row, n).empty()) {
      g.emit(text);
    } else if (is_statement(text)) {
      const std::string decided = "page" + number(p) + "_str" + number(n);
      g.emit({"string " + decided + "[256]", decided + " = \"\""});
      g.emit(with_data_as(decided, text));
      // The statement's own text is noted, since the copy will hold just the variable's name and
      // totals used in the statement would no longer be found for the reset.
      printed += text + " ";
      page.put(item_translation, n, decided);
      // Only now does the variable hold a value; write_page has therefore passed over statements
      // when adding to the totals.
      add_to_total(g, page, n);
    }
    // Uses the text as it was before the replacement, where OLD( can still be seen.
    if (subtotal_item(g.d, page, n).hot) write_link(n, reads_old(text));
  }
}

void page_section::write_link(int item, bool old) {
  const std::string& hot = page.text(item_hot_data, item);
  // The last comma divides the two parts, so the target itself may contain commas.
  const std::size_t comma = hot.rfind(',');
  const std::string target = hot.substr(0, comma);
  // Comes before the address is written, so that links.size() is already this link's number,
  // counted from 1.
  links.push_back(item);
  const std::string address = old ? "doubleint(old(ofd_str(" + number(++old_link) + ")))"
                                  : "find_dma(" + (g.multiple ? rewrite_multi_refs(target) : target) + ")";
  g.emit_link("hot_var(" + number(links.size()) + ")", address, hot.substr(comma + 1),
              old ? "old(_DATABASE_ID)" : "_DATABASE_ID");
}

void page_section::print_rows() {
  const std::vector<int> order = order_subtotal_items(page);
  // A row that is missing or below 1 counts as the first.
  const auto row_of = [&](int item) { return std::max(page.number(item_row, item), 1); };
  int next_row = 1;
  for (std::size_t n = 0; n < order.size();) {
    const int row = row_of(order[n]);
    std::vector<masked_item> items;
    // Gathers neighbours of the same row into one printed line, which relies on
    // order_subtotal_items putting them side by side.
    for (; n < order.size() && row_of(order[n]) == row; ++n)
      if (!is_statement(page.text(item_translation, order[n])))
        items.push_back(subtotal_item(g.d, page, order[n]));
    const masked_line line = line_of(items, 1);
    const std::vector<std::string> values = item_values(g, page, line, links);
    // Stands before the check of prints, so that an unprinted page still has its totals reset.
    for (const std::string& value : values) printed += value + " ";
    if (!prints || line.text.empty()) continue;
    // Skips the empty rows between: after row 1, an item on row 4 gives linefeed(2).
    if (row > next_row) g.emit("linefeed(" + number(row - next_row) + ")");
    // The foot never wraps, because body_length reserves just the rows that foot_rows counts for
    // it.
    if (g.wraps && line.wraps() && p != g.footer_page)
      print_wrapped(g, {.line = line,
                        .values = values,
                        .name = "page" + number(p) + "_row" + number(row) + "_lb",
                        .device = [](int) { return "3"; },  // a text, whatever it looks like
                        .write_section = [](int) {}});
    else
      print_line(g, "", line, values);
    next_row = row + 1;
  }
}

// Those that were printed, or all.
void page_section::reset_totals() const {
  const bool resets_all = controls & page_control::resets_all;
  // This section runs only when the group is printed, which is the moment to note the sums that
  // stand below it.
  if (p == g.chosen_groups)
    std::ranges::for_each(g.sums_below_groups(), [&](const std::string& sum) { g.keep_sum(sum); });
  for (const std::string& name : g.total_names()) {
    // Only for totals that keep their name on this page; one with its own variable here is dealt
    // with in the loop over page_totals.
    const bool is_counted =
        p == g.chosen_groups && g.counts_total(p, name) && g.with_page_totals(name, p) == name;
    if (resets_all || is_counted || names_variable(printed, name)) g.reset_total(name);
  }
  for (const page_total& own : g.page_totals)
    if ((resets_all && own.page != g.finish_page) || own.page == p) g.reset_total(own.variable);
}

}

void generator::write_page(int p) {
  page_section section(*this, p);
  const auto [head, freeform] = head_of_page(*this, p);
  emit({"", head});
  write_freeform_section(freeform);
  // Adds the plain items before anything is printed, so that totals on this page include them.
  for (int n = 1; n <= section.page.lines(item_total); ++n)
    if (!is_statement(section.page.text(item_translation, n))) add_to_total(*this, section.page, n);
  // Needless for a heading that begins a new page, which has all its room below.
  if (section.prints && std::ranges::count(heading_pages, p) &&
      !(section.controls & page_control::page_before))
    keep_heading_with_record(p);
  section.move_paper(page_control::line_before, page_control::page_before);
  section.write_values();
  section.print_rows();
  section.move_paper(page_control::line_after, page_control::page_after);
  // Last, since the rows above print the very totals that are cleared here.
  section.reset_totals();
  emit("return");
}

// The heading of a page ------------------------------------------------------------------------------------

static std::vector<std::string> listed_values(const std::string& text) {
  std::vector<std::string> values = parts_of(text, ",");
  // Each part after the first still begins with its comma, which is taken off before trimming.
  for (std::string& value : values) value = trimmed(value.starts_with(',') ? value.substr(1) : value);
  return values;
}

std::vector<heading_value> values_of_heading(const report_definition& d, int line) {
  const std::string &told = d.text(head_data, line), &text = d.text(head_translation, line),
                    &shape = d.text(head_mask, line);
  const std::vector<mask_field> fields = fields_of(shape);
  const std::vector<std::string> all_told = listed_values(told), all = listed_values(text);
  // Data, values and fields must pair up one to one. If their numbers differ, or a statement makes
  // the line, the whole line is kept as a single value.
  if (is_statement(text) || all.size() != fields.size() || all.size() != all_told.size())
    return {{.data = told, .translation = text, .mask = shape}};
  std::vector<heading_value> values;
  for (std::size_t n = 0, from = 0; n < all.size(); ++n) {
    // Each value gets the mask from the end of the field before it to the end of its own, and the
    // last one takes the rest. Fields at 5 and 12 with lengths 3 and 4 in a mask of 20 give the
    // parts 0 to 7 and 8 to 19.
    const std::size_t end = n + 1 < all.size() ? fields[n].at + fields[n].length : shape.size();
    values.push_back({.data = all_told[n], .translation = all[n], .mask = shape.substr(from, end - from)});
    from = end;
  }
  return values;
}

// What a heading's fields show: its data goes through hd_str.
static std::vector<std::string> header_values(generator& g, int line, const masked_line& shown, int* k) {
  const std::string& text = g.d.text(head_translation, line);
  const std::vector<heading_value> values = values_of_heading(g.d, line);
  std::vector<std::string> given;
  // Takes the next hd_str and emits what fills it. An empty argument stands for the case that the
  // line's own text is a statement, which then writes into the variable itself.
  const auto give = [&](const std::string& statement) {
    given.push_back("hd_str(" + number(++*k) + ")");
    g.emit(statement.empty() ? with_data_as(given.back(), text) : given.back() + " = " + statement);
  };
  if (!text.empty() && is_statement(text)) {
    give("");
  } else {
    for (const std::string& value : listed_values(text))
      if (!value.empty()) give(value);
  }
  // Only when each value has its variable can data and mask be matched by position; otherwise the
  // variables are printed as they are.
  if (given.size() == values.size())
    for (std::size_t n = 0; n < given.size(); ++n)
      given[n] =
          data_as_printed({g.lookup, g.database, g.file}, g.d, values[n].data, values[n].mask, given[n]);
  // The mask needs exactly one value for each field: missing ones become empty texts, and surplus
  // ones are dropped.
  given.resize(shown.fields.size(), "\"\"");
  return given;
}

// A line drawn by "hl80" or "vl5" alone is as thick as those that the designer draws.
static std::string with_thickness(const std::string& mask) {
  std::string text;
  bool in_markup = false;
  for (std::size_t at = 0; at < mask.size(); ++at) {
    text += mask[at];
    if (mask.compare(at, 2, "{{") == 0) in_markup = true;
    if (mask.compare(at, 2, "}}") == 0) in_markup = false;
    // "hl" and "vl" count only inside braces and at the beginning of a command, behind "{" or ",",
    // so that ordinary words in the mask stay untouched.
    const bool begins = in_markup && at && std::strchr("{,", mask[at - 1]);
    const bool across = mask.compare(at, 2, "hl") == 0, down = mask.compare(at, 2, "vl") == 0;
    if (!begins || (!across && !down)) continue;
    const std::size_t end = std::min(mask.find_first_not_of("0123456789.", at + 2), mask.size());
    // Without a length there is nothing to complete, and the command is copied as it is.
    if (end == at + 2) continue;
    text += mask.substr(at + 1, end - at - 1);
    // A number behind the comma is a thickness already. "{{hl80}}" becomes "{{hl80,.05}}", while
    // "{{hl80,.2}}" stays.
    const bool has_thickness =
        end + 1 < mask.size() && mask[end] == ',' && std::strchr("0123456789.", mask[end + 1]);
    if (!has_thickness) text += across ? ",.05" : ",.1";
    // The loop's own step then goes on at the first character behind the length.
    at = end - 1;
  }
  return text;
}

static masked_line header_mask(const report_definition& d, int line) {
  masked_line shown;
  add_item(shown, {.item = line, .mask = d.text(head_mask, line)});
  // Cuts off the markup that places the item, up to and including its "}}".
  const std::size_t place = shown.text.find("}}") + 2;  // it stands where the statement says
  shown.text.erase(0, place);
  return shown;
}

static std::string header_rule(const ruled_line& rule, char alignment, int column, int width) {
  const std::string length = number(rule.length), last = number(width - 1);
  // In a width of 80 a centred rule of 60 begins at x10, and one on the right is set from r79. A
  // rule wider than the page begins at 0. Other alignments use the item's column, counted from 1
  // there and from 0 here.
  const std::string start = alignment == 'C'   ? "x" + number(std::max((width - rule.length) / 2, 0))
                            : alignment == 'R' ? "r" + last
                            : alignment == 'L' ? ""
                                               : "x" + number(column - 1);
  const std::string comma = start.empty() ? "" : ",";
  if (!rule.twofold) return "{{" + start + comma + "y.5,hl" + length + ",.05}}";
  // The second stroke must name its start, even where the first could leave it out.
  const std::string second = start.empty() ? "x0" : start;
  return "{{" + start + comma + "y.4,hl" + length + ",.05}}{{" + second + ",y.6,hl}}";
}

void generator::write_header() {
  emit({"", "header:"});
  write_freeform_section(41);
  // Runs on through all lines of the heading, so that no hd_str is used twice.
  int k = 0;
  for (std::size_t n = 0; n < page.header.size();) {
    const header_item first = page.header[n];
    const std::string row = number(first.row - 1);
    std::string masks;
    std::vector<std::string> values;
    ruled_line rule;
    // Neighbours with the same row and alignment are joined into one masked text, so that they are
    // centred or set right as a whole. Those aligned "A" are printed one by one, each at its own
    // column.
    do {
      const int line = page.header[n].line;
      ruled_line found = rule_in(d.text(head_mask, line));
      // The rule may be written in the data instead of the mask. If several stand in one group,
      // the last one found is drawn.
      if (!found.length) found = rule_in(d.text(head_data, line));
      if (found.length) {
        rule = found;
      } else {
        const masked_line shown = header_mask(d, line);
        masks += (masks.empty() ? "" : " ") + with_thickness(shown.text);
        for (const std::string& value : header_values(*this, line, shown, &k)) values.push_back(value);
      }
      ++n;
    } while (first.alignment != 'A' && n < page.header.size() && page.header[n].row == first.row &&
             page.header[n].alignment == first.alignment);
    if (rule.length)
      emit("??[" + row + ",0]" + quoted(header_rule(rule, first.alignment, first.column, page.width)));
    if (masks.empty()) continue;
    char centre[20];
    // The middle between columns 0 and width - 1: a width of 80 gives 39.50.
    std::snprintf(centre, sizeof centre, "%.2f", (page.width - 1) / 2.0);
    const std::string place = first.alignment == 'R'   ? "{{r" + number(page.width - 1) + "}}"
                              : first.alignment == 'C' ? std::string("{{cn") + centre + "}}"
                                                       : "";
    print_masked(*this, "[" + row + "," + number(first.column - 1) + "]", place + masks, values);
  }

  for (int n = 0, written = 0; n < page.title_count; ++n) {
    const std::string name = "title" + number(n + 1), &title = page.titles[n];
    if (title.empty()) continue;
    const int end = page.left_margin + static_cast<int>(title.size()) - 1;
    if (!n) write_freeform_section(42);
    // The length is rounded up to an even number: a left margin of 5 and a title of 10 characters
    // need 14, and one of 11 gets 16 instead of 15.
    emit("string " + name + "[" + number(end + (end % 2 ? 1 : 0)) + "]");
    emit(name + " = " + quoted(std::string(page.left_margin - 1, ' ') + title));
    emit("??[" + number(page.title_row - 1 + n) + "," + number(page.left_margin - 1) + "]" + name);
    // Numbers only the titles that are there, without gaps, while the variable keeps the title's
    // own place: if the second is empty, title3 is locked as 2.
    emit("lock_title(" + name + "," + number(++written) + ")");
  }

  // Rows of the definition count from 1, _ROW from 0.
  const std::string body_row = "_ROW = " + number(page.first_body_row - 1);
  if (gray) {
    const bool is_spaced = doubles && detail == "D";  // else each record would have its bar
    // A bar is drawn on every second row, or on every fourth when records take two rows each, so
    // that bars and plain records alternate.
    emit({body_row, std::string("for gb_row = _ROW to _BODYLENGTH step ") + (is_spaced ? "4" : "2")});
    emit("??[gb_row,0]" + quoted("{{c=palegray,ht" + number(page.width) + ",1}}{{c=}}"));
    emit("next");
  }
  emit(body_row);
  write_freeform_section(43);
  emit("return");
}

// The launch screen ----------------------------------------------------------------------------------------

// What the screen shows at once, and what an expression must give first.
static bool is_preloaded(const std::string& text) {
  // A text of more than one character that begins with neither a quote nor a bracket is an
  // expression, worked out by preload_pmts. A single character is shown as it stands.
  return text.size() > 1 && text[0] != '"' && text[0] != '(';
}

std::string launch_default(const std::string& text) {
  if (is_preloaded(text)) return "";
  if (!text.starts_with('"')) return text;
  // Takes off the opening quote, and the closing one only if there is one besides it.
  std::string inner = text.substr(1, text.size() - 1 - (text.size() > 1 && text.ends_with('"')));
  // Doubled quotes inside become single ones. The step past the one that is kept stops it from
  // being paired again with the next.
  for (std::size_t at = 0; (at = inner.find("\"\"", at)) != npos; ++at) inner.erase(at, 1);
  return inner;
}

void generator::write_launch_screen() {
  const int prompts = d.lines_between(label_row, prompt_code);
  const auto name = [](int i) { return "$prompt " + two_digits(i) + " of rg_report$"; };
  emit({"", "build_screen:"});
  emit("put_scr_title(" + quoted(d.text(title).empty() ? "Report Generator" : d.text(title)) + ")");
  bool preloads = false;
  for (int i = 1; i <= prompts; ++i) {
    // The last prompt is marked by a minus before its name.
    std::string line = std::string("put_scr_pmt(") + (i == prompts ? "-" : "") + name(i);
    // The order of the fields here is the order of the arguments of put_scr_pmt, so neither a
    // field may be moved nor an empty one left out.
    for (const int field :
         {label_row, label_column, label_width, label_depth, label, field_row, field_column, field_width,
          field_depth, field_mask, scroll_width, label_look, field_look, code_bits, allowed})
      line += "," + quoted(d.text(field, i));
    line += "," + quoted(launch_default(d.text(default_translation, i)));
    for (const int field : {help_row, help_column, report_field::help})
      line += "," + quoted(d.text(field, i));
    const std::string record = asked_record(d, launch_field(i));
    // The record is a further argument at the end and is left away when the prompt asks for none.
    emit(line + (record.empty() ? "" : "," + quoted(record)) + ")");
    preloads |= is_preloaded(d.text(default_translation, i));
  }
  if (preloads) emit("call preload_pmts");
  emit("return");

  emit({"", "preload_pmts:"});
  write_freeform_section(44);
  // Loads the values once only, so that building the screen again doesn't overwrite what was
  // typed. The freeform code above it runs each time.
  if (preloads) emit("if prompts_loaded = 1 return");
  for (int i = 1; i <= prompts; ++i)
    if (const std::string& text = d.text(default_translation, i); is_preloaded(text))
      emit("fdput(0L," + name(i) + ",0,str(" + text + "))");
  if (preloads) emit("prompts_loaded = 1");
  emit("return");

  // A table of jumps whose order matters: three fixed entries, then one for each prompt.
  // preload_pmts is among them, which is why that section is written even when there is nothing to
  // load.
  emit({"", "screen:", "goto build_screen", "goto preload_pmts", "goto run_report"});
  for (int i = 1; i <= prompts; ++i) emit("goto scr_pmt" + number(i));
  for (int i = 1; i <= prompts; ++i) {
    emit({"", "scr_pmt" + number(i) + ":"});
    // Each prompt has its own freeform section, 301 for the first, which runs before the prompt's
    // own code.
    write_freeform_section(300 + i);
    if (!d.text(prompt_code, i).empty()) emit(d.text(prompt_code, i));
    emit("return");
  }
  emit("");
}

void generator::make_code3() {
  // An export gets only the filters and the launch screen, as everything between them concerns the
  // printed page.
  write_filters();
  if (!exports && !heading_pages.empty()) write_page_tests(true);
  if (!exports && pages()) write_page_tests(false);
  if (!exports && !heading_pages.empty()) {
    // Prints all headings without testing them, outer groups first, unlike test_gheadings, which
    // calls only those whose condition holds.
    emit({"", "print_gheadings:"});
    for (const int p : pages_by_depth(true)) emit("  call print_ghead" + number(p));
    emit("return");
  }
  for (int p = 1; p <= pages() && !exports; ++p) write_page(p);
  if (!exports) write_header();
  write_launch_screen();
}

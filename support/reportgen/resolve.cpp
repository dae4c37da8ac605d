// The pass over a whole definition before it is filed: every text gets its translation, every column its
// type, and the report the file that it goes through.
#include <algorithm>
#include <array>
#include <cstring>
#include "amounts.h"
#include "generator.h"
#include "pws.h"
#include "references.h"
#include "scriptcomp/bindings.h"
#include "scriptcomp/scriptcomp.h"
#include "scripttypes/scripttypes.h"
#include "textops/textops.h"

using namespace report_field;

namespace {

// Compiled by declare_names right after its reset, ahead of the report's own variables and totals,
// so texts may use these names undeclared.
constexpr const char* standing_declarations[] = {
    "word TITLE,BAR,MULTI,MULT1", "unsigned datefunc()",
    "lword find_gl(),find_inv(),find_name(),find_ap(),find_ar(),find_emp()",
    "string which1(),which2(),whichn(),stodt(),data[10],date_scr[10]"};

// One run over one definition. It writes translations straight into `d`, while `words` gathers
// files, declarations, messages and counts from text to text. Those are not reset in between, so
// each trial needs a new pass and, to leave the real definition alone, a copy of it. Callers fill
// the members by position.
struct pass {
  report_definition& d;
  data_words words;
  std::string failed;  // the first text that no relation reaches

  std::string translation_of(const std::string& text, translate_mode mode, translated* out = nullptr);
  void translate_field(report_fields&, int from, int to, translate_mode = translate_mode::plain);
  void translate_targets(report_fields&, int data_field, int target_field);
  void translate_all();
  void translate_page(subtotal_page&);
  void leave_untold_empty(subtotal_page&) const;
};

// Whether a text failed is seen by comparing `unresolved` before and after. With one unreachable
// reference among several the whole translation is dropped, so that no half-translated program
// text is filed. An empty text returns at once and leaves `out` as it was.
std::string pass::translation_of(const std::string& text, translate_mode mode, translated* out) {
  if (text.empty()) return "";
  const int before = words.unresolved;
  const translated t = translate(words, text, mode);
  if (out) *out = t;
  if (words.unresolved == before) return t.text;
  // Later failures still raise the count, but the message of resolve_definition names just this
  // first one.
  if (failed.empty()) failed = text;
  return "";
}

// Translations keep the line number of their source, which lets other code pair them by `n`. The
// target is cleared first, so a shorter list leaves no old lines behind; `from` and `to` must
// therefore be different fields.
void pass::translate_field(report_fields& in, int from, int to, translate_mode mode) {
  in.items[to].clear();
  for (int n = 1; n <= in.lines(from); ++n) {
    const std::string& told = in.text(from, n);
    // Terms are made alike for values alone; hot spots get the text as it was typed.
    const bool is_value = mode == translate_mode::plain;
    in.put(to, n, translation_of(is_value ? with_terms_alike(words, d, told) : told, mode));
  }
}

// A link to any record stands for that record's number. Compared with 0 it asks whether there is one: "M-10"
// counts as 0, too.
bool asks_for_no_record(const report_fields& in, int data_field, int target_field, int n) {
  // `data_field + 1` is the translation of the data: the field numbers must stay adjacent, here
  // and throughout translate_targets. Blanks around the 0 are ignored, but "0.00" doesn't count as
  // this question.
  return trimmed(in.text(target_field, n)) == "0" && in.text(data_field + 1, n).starts_with("record_number(");
}

// Fits both sides of a comparison to each other. Both must have been translated already, as their
// translations are read and replaced here. The loop follows the targets, so a condition without
// one stays as translate_field left it.
void pass::translate_targets(report_fields& in, int data_field, int target_field) {
  for (int n = 1; n <= in.lines(target_field); ++n) {
    if (asks_for_no_record(in, data_field, target_field, n)) {
      // Goes on before value_fault is asked, so this 0 isn't measured against the shape of the
      // data.
      in.put(target_field + 1, n, "\"\"");
      continue;
    }
    const std::string shape = shape_of_typed(words, d, in.text(data_field, n));
    // A fault is reported but doesn't stop the line from being translated. In trials the messages
    // are dropped along with the pass.
    if (const std::string fault = value_fault(in.text(target_field, n), shape); !fault.empty())
      words.messages.push_back(fault);
    const std::string &told = in.text(data_field, n), &target = in.text(target_field, n);
    // What the launch screen asks for is compared like a number: 0 gets a digit for each decimal of the data.
    const bool is_asked = asked_prompt(target) != 0;
    // Copies, because make_sides_alike may rewrite both sides, and its results must not get into
    // what the user typed.
    std::string left = told, right = is_asked ? "0" : target;
    // For expressions of several terms, such as TOTAL OF NV - PAID OF NV. When the sides were
    // changed, both translations are made anew from the changed texts.
    if (parts_of(told, "+-*/").size() > 1 && make_sides_alike(words, d, left, right)) {
      // The length of the 0 that came back gives the decimals: "000" has two digits behind the
      // first, so the shape is "^##"; a plain "0" gives "^".
      const std::string decimals(right.size() - 1, '#');
      in.put(data_field + 1, n, translation_of(left, translate_mode::plain));
      in.put(target_field + 1, n,
             is_asked ? amount_from_prompt(d, target, in.text(target_field + 1, n), "^" + decimals)
                      : translation_of(right, translate_mode::plain));
      continue;
    }
    const std::string amount = amount_for_program(in.text(target_field + 1, n), shape);
    in.put(target_field + 1, n,
           as_exact_as(words, d, target, told, amount_from_prompt(d, target, amount, shape)));
    // `told` and `target` are still the typed texts, as the lines above replaced a translation
    // only. So both sides are judged by the same pair, whichever is done first.
    in.put(data_field + 1, n, as_exact_as(words, d, told, target, in.text(data_field + 1, n)));
  }
}

// The germination that stands below the group of a lot is no 0.00, either, when nobody has tested it.
void pass::leave_untold_empty(subtotal_page& page) const {
  // Wraps the translation in value_if with the test from told_if. The test is asked of the field
  // without OLD, and lines that always have a value, or have no translation, stay as they are.
  for (int n = 1; n <= page.lines(item_translation); ++n) {
    const std::string text = trimmed(page.text(item_data, n)), field = without_old(text);
    const std::string test = told_if(words, field), &value = page.text(item_translation, n);
    if (test.empty() || value.empty()) continue;
    // value_if has to stand inside OLD, so that test and value are both of the old record.
    // "OLD(x)" loses its first four characters and becomes "OLD(value_if(test," + "x)" + ")": the
    // old bracket now closes value_if, the added one OLD. This needs a translation that begins
    // with "OLD(" too.
    const std::string old = field == text ? "" : "OLD(";
    page.put(item_translation, n, old + "value_if(" + test + "," + value.substr(old.size()) + ")");
  }
}

// Names of totals take precedence over fields just while a page is translated; they are cleared at
// the end so that later texts don't see them. The targets come after both sides of the break, and
// leave_untold_empty after the items whose translations it wraps.
void pass::translate_page(subtotal_page& page) {
  words.totals = names_of_totals(d);
  translate_field(page, break_data, break_translation);
  translate_field(page, target_data, target_translation);
  translate_targets(page, break_data, target_data);
  translate_field(page, item_data, item_translation);
  leave_untold_empty(page);
  translate_field(page, item_data, item_hot_data, translate_mode::hot_spot);
  words.totals.clear();
}

// A blank, a colon or the start must precede IF, so a word that merely ends in "IF" isn't taken
// for one. Quoted text doesn't count either.
bool holds_statement(const std::string& text) {
  const std::string upper = in_capitals(text);
  return upper.starts_with("IF ") || find_outside(upper, " IF ") != std::string::npos ||
         find_outside(upper, ":IF ") != std::string::npos;
}

// An assignment has the type of what is assigned. The type of a single field is known without the compiler.
std::string column_type(const translated& t, const std::string& text, int database) {
  if (text.empty()) return "";
  if (holds_statement(text)) return "9256";
  std::uint16_t type = 0, size = 0;
  // Compiled for its type alone: script_last_type tells of the latest compilation, so nothing may
  // be compiled between the two calls. Variables and totals must be known by then, see
  // declare_names.
  script_compile(database, text.c_str());
  script_last_type(&type, &size);
  if (t.type) {
    type = static_cast<std::uint16_t>(t.type);
    size = static_cast<std::uint16_t>(t.size);
  }
  // For text the digits of the size follow those of the type with nothing between them; other
  // types stand alone.
  return std::to_string(type) + (type == a_text ? std::to_string(size) : "");
}

// know_totals comes first because the later steps work with what it puts into `words`. Columns
// have a loop of their own, since their type needs the whole `translated` and not just its text.
void pass::translate_all() {
  know_totals(words, d);
  translate_field(d, head_data, head_translation);
  d.items[translation].clear();
  d.items[variable].clear();
  for (int n = 1; n <= d.lines(data); ++n) {
    translated t;
    d.put(translation, n,
          translation_of(with_terms_alike(words, d, d.text(data, n)), translate_mode::plain, &t));
    d.put(variable, n, column_type(t, d.text(translation, n), words.database));
  }
  translate_field(d, data, hot_data, translate_mode::hot_spot);
  translate_field(d, sort_data, sort_translation);
  translate_field(d, filter_data, filter_translation);
  translate_field(d, filter_target, filter_target_translation);
  // Only now, when data and targets of the filters both have their translations.
  translate_targets(d, filter_data, filter_target);
  translate_field(d, default_data, default_translation);
  for (int n = 1; n <= d.lines(default_translation); ++n)
    d.put(default_translation, n, default_for_prompt(d.text(default_translation, n), d.text(field_mask, n)));
  translate_field(d, from_data, from_translation);
  translate_field(d, to_data, to_translation);
  for (subtotal_page& page : d.pages) translate_page(page);
}

// Declarations ---------------------------------------------------------------------------------------------

// A name as it is declared: without an array's size or a text's.
std::string bare_name(const std::string& declared) {
  const std::string name = trimmed(declared);
  return in_capitals(name.substr(0, name.find_first_of("([ ")));
}

void add_names(std::vector<std::string>& names, const std::string& list) {
  for (const std::string& name : parted(list, ','))
    if (!bare_name(name).empty()) names.push_back(bare_name(name));
}

// Takes out of "double TOT,ALL" what the report has declared already; what is left may be nothing.
std::string drop_declared_names(const std::string& declaration, const report_definition& d) {
  const std::size_t blank = declaration.find(' ');
  std::vector<std::string> known;
  for (const std::string& names : d.items[variable_name]) add_names(known, names);
  // The type before the first blank is no name. A declaration without a blank adds nothing.
  for (const std::string& other : d.items[declarations])
    add_names(known, other.substr(std::min(other.find(' '), other.size())));
  std::string left;
  for (const std::string& name : parted(declaration.substr(blank + 1), ',')) {
    if (name.empty() || std::count(known.begin(), known.end(), bare_name(name))) continue;
    known.push_back(bare_name(name));
    left += (left.empty() ? "" : ",") + trimmed(name);
  }
  return left.empty() ? "" : declaration.substr(0, blank + 1) + left;
}

// Without those that were refused when they were typed: the others would be unknown, too.
std::string total_names(const report_definition& d) {
  std::string names;
  const auto add = [&](const report_fields& in, int field) {
    for (const std::string& name : in.items[field])
      if (is_program_name(trimmed(name))) names += (names.empty() ? "" : ",") + trimmed(name);
  };
  add(d, total);
  for (const subtotal_page& page : d.pages) add(page, item_total);
  return names;
}

// Each declaration is filed before the next is looked at, so what two translations both need is
// declared once. Totals come last and give way to a variable of the same name. Without totals,
// "double " has no names left and nothing is added.
void collect_declarations(report_definition& d, const data_words& words) {
  d.items[declarations].clear();
  for (const std::string& declaration : words.declarations)
    if (const std::string left = drop_declared_names(declaration, d); !left.empty())
      d.add(declarations, left);
  const std::string totals = drop_declared_names("double " + total_names(d), d);
  if (!totals.empty()) d.add(declarations, totals);
}

// Which file the report goes through -----------------------------------------------------------------------

static bool names_postings(const report_definition& d) {
  return std::ranges::any_of(std::array{data, sort_data, filter_data}, [&](int field) {
    return std::ranges::any_of(d.items[field], [](const std::string& text) {
      return in_capitals(text).find("AMOUNT OF TJ") != std::string::npos;
    });
  });
}

// All files that the texts name, whichever way they can be reached.
std::vector<std::string> candidates(const report_definition& d, const data_lookup& lookup, int database) {
  report_definition trial = d;
  pass p{trial, {lookup, database}, ""};
  p.translate_all();
  std::erase_if(p.words.files, [&](const std::string& file) { return !lookup.has_file(file); });
  return p.words.files;
}

}

// Sorting --------------------------------------------------------------------------------------------------

void set_segment_types(report_definition& d, int database) {
  // The place in this table is the type number from script_last_type: 5 gives "_LWORD" with 4, 8
  // gives "_DOUBLE" with 8. The order must not change.
  constexpr struct {
    const char* name;
    int size;
  } types[] = {{"_WORD", 2},   {"_WORD", 2},    {"_WORD", 2},      {"_WORD", 2},
               {"_WORD", 2},   {"_LWORD", 4},   {"_DOUBLEINT", 8}, {"_FLOAT", 4},
               {"_DOUBLE", 8}, {"_STRING", 14}, {"_BUFFER", 14},   {"_LWORD", 4}};
  d.items[sort_type].clear();
  d.items[sort_size].clear();
  for (int n = 1; n <= d.lines(sort_translation); ++n) {
    if (d.text(sort_translation, n).empty()) continue;
    std::uint16_t type = 0, size = 0;
    script_compile(database, d.text(sort_translation, n).c_str());
    script_last_type(&type, &size);
    // A type beyond the table, above 11, leaves the line without type and size.
    if (type >= std::size(types)) continue;
    d.put(sort_type, n, types[type].name);
    d.put(sort_size, n, std::to_string(types[type].size));
  }
}

// The whole definition ------------------------------------------------------------------------------------

std::vector<std::string> names_of_totals(const report_definition& d) {
  std::vector<std::string> names;
  add_names(names, total_names(d));
  return names;
}

// Tries the candidates on copies, picks the one that leaves least unresolved, then runs the real
// pass on `d`. Names are declared before any of this, because typing the columns compiles them.
// Segment types and declarations come last, as they are made from the results of that pass.
std::vector<std::string> resolve_definition(report_definition& d, const data_lookup& lookup, int database) {
  declare_names(d, database);
  const std::string given = data_lookup::plain(d.text(select_file));
  std::vector<std::string> files = given.empty() ? candidates(d, lookup, database) : std::vector{given};
  // A report that names no file still gets one trial, with an empty select file, so its
  // translations and messages come about the same way.
  if (files.empty()) files.push_back("");
  // Whoever lists the balances of customers doesn't mean vendors and employees, too.
  const bool has_order = !trimmed(d.text(select_index)).empty();
  // NAME moves behind the others, which keep their order: NAME, NV, PY becomes NV, PY, NAME. As a
  // tie goes to the earlier file, NAME then wins only if it does better. With a select index the
  // order stays as named.
  if (!has_order)
    std::ranges::stable_partition(files, [](const std::string& file) { return file != "NAME"; });
  // "NUMBER OF INVENTORY" and "ORDERED OF KO": an order's lines tell their items. An item's orders would each
  // show the first of their lines, whatever that is of.
  std::string best;
  // Compared as a pair, unresolved references first: {0, 3} beats {1, 0}. The first trial beats
  // the starting value, so `best` is set by it.
  std::pair<int, int> fewest{INT32_MAX, 0};
  for (const std::string& file : files) {
    report_definition trial = d;
    pass p{trial, {lookup, database, file, !given.empty(), names_postings(d)}, ""};
    p.translate_all();
    const std::pair missing{p.words.unresolved, p.words.first_lines};
    if (missing < fewest) {
      best = file;
      fewest = missing;
    }
    // Nothing can do better, and a further trial would translate the whole definition again.
    if (fewest == std::pair{0, 0}) break;
  }

  d.items[auto_select] = parted(best, ',');
  const bool has_no_codes = best == "AR" || best == "AP";
  // Done before the last pass, so that this sort gets its translation and segment type like one
  // that was typed. It is added only if the user gave no file, index or sort.
  if (has_no_codes && given.empty() && !has_order && d.is_empty(sort_data))
    d.items[sort_data] = {"CODE OF NAME"};
  pass p{d, {lookup, database, best, !given.empty(), names_postings(d)}, ""};
  p.translate_all();
  if (p.words.unresolved)
    p.words.messages.push_back("Can't resolve:\xFE{" + p.failed + "}\xFEwhen selecting from file: {" + best +
                               "}");
  set_segment_types(d, database);
  collect_declarations(d, p.words);
  return p.words.messages;
}

// Subtotals ------------------------------------------------------------------------------------------------

// "Total of " + CITY OF NAME. What all records share, such as the company's name, belongs to no group, and
// totals are the group's already.
static bool is_of_record(const report_definition& d, const data_lookup& lookup, const std::string& text) {
  // A scratch lookup without a select file: just the files it collects count, and its messages go
  // no further. A text with a total anywhere in it is refused, even if it names a field as well.
  data_words words{lookup};
  const std::string marked = mark_references(words, text);
  const std::vector<std::string> totals = names_of_totals(d);
  const bool names_total =
      std::ranges::any_of(totals, [&](const std::string& name) { return names_variable(marked, name); });
  if (text.empty() || names_total || is_statement(text)) return false;
  translate(words, text);
  return !words.files.empty();
}

static bool is_condition(const std::string& words) {
  const std::string upper = in_capitals(words);
  return compares(words) || upper.find("CHANGED(") != upper.npos || upper.find("INSTR(") != upper.npos;
}

// A group ends when the data changes that is named for it, unless that is a condition.
void settle_subtotals(report_definition& d, const data_lookup& lookup) {
  for (subtotal_page& page : d.pages) {
    const std::uint32_t controls = controls_of(page);
    const bool stands_above = controls & page_control::group_heading;
    // A page that names no break, a footer or a finish has no next group to be kept apart from, so
    // its items get no OLD.
    const bool stands_behind = !stands_above && !page.is_empty(break_data) &&
                               !(controls & (page_control::footer | page_control::finish));
    for (std::string& text : page.items[item_data]) {
      // `has_old` finds OLD anywhere and prevents a second one. `is_old` is stricter: the bracket
      // opened at position 3 must close at the very end, so "OLD(A)-OLD(B)" isn't stripped.
      const bool has_old = find_outside(in_capitals(text), "OLD(") != std::string::npos,
                 is_old = in_capitals(text).starts_with("OLD(") &&
                          script_match_pair(text.c_str() + 3) + 3 == std::ssize(text);
      if (stands_above && is_old)
        text = text.substr(4, text.size() - 5);
      else if (stands_behind && !has_old && is_of_record(d, lookup, text))
        text = "OLD(" + text + ")";
    }
    for (int n = 1; n <= page.lines(break_data); ++n) {
      // With an operator or a target the line is a comparison already, and CHANGED around its data
      // would compare something else.
      const bool has_target = !page.text(break_operator, n).empty() || !page.text(target_data, n).empty();
      // A record such as CUSTOMER OF NV is watched through its field. The longer text is filed
      // only inside CHANGED; otherwise the line stays as typed.
      const std::string words = with_field_behind(lookup, page.text(break_data, n));
      data_words quiet{lookup};  // a text is no condition
      const bool is_text = translate(quiet, words).type == static_cast<int>(zex_type::text);
      if (!words.empty() && !has_target &&
          (is_text || (!is_condition(words) && is_of_record(d, lookup, words))))
        page.put(break_data, n, "CHANGED(" + words + ")");
    }
  }
}

// Starts from a reset compiler, so it must run again whenever variables or totals change, and
// before anything that uses them is compiled.
void declare_names(const report_definition& d, int database) {
  script_reset(2);
  for (const char* declaration : standing_declarations) script_compile(database, declaration);
  std::string type;
  for (int n = 1; n <= d.lines(variable_name); ++n) {
    // A type holds for the lines below it until another is given: "double" with A, then no type
    // with B, declares both as double. Names above the first type are passed over.
    if (!d.text(variable_type, n).empty()) type = d.text(variable_type, n);
    if (!type.empty() && !d.text(variable_name, n).empty())
      script_compile(database, (type + " " + d.text(variable_name, n)).c_str());
  }
  if (const std::string names = total_names(d); !names.empty())
    script_compile(database, ("double " + names).c_str());
}

// "$NET OF PY$", "GROSS OF PY->..." and open_select(PY) read it.
bool reads_file(const std::vector<std::string>& program, const std::string& file) {
  const std::string names[] = {" OF " + file, "OPEN_SELECT(" + file};
  for (const std::string& statement : program) {
    std::string text;
    bool quoted = false;
    for (const char c : in_capitals(statement)) {
      // Quoted text is left out, and the state begins anew with each statement. Underscores become
      // blanks here and in the names sought, so CARD_PAYMENT and CARD PAYMENT match.
      quoted ^= c == '"';
      if (!quoted) text += c == '_' ? ' ' : c;
    }
    for (std::string name : names) {
      std::replace(name.begin(), name.end(), '_', ' ');
      for (std::size_t at = 0; (at = text.find(name, at)) != std::string::npos; ++at) {
        const std::size_t behind = at + name.size();
        // The name must end here: " OF PY" is found in "$NET OF PY$" but not in "GROSS OF PYX".
        // After such a miss the search goes on one character further.
        if (behind == text.size() || !std::isalnum(static_cast<unsigned char>(text[behind]))) return true;
      }
    }
  }
  return false;
}

// The select index -----------------------------------------------------------------------------------------

named_index index_of_text(const std::string& text) {
  const std::string told = trimmed(text);
  if (const std::size_t comma = told.find(','); comma != std::string::npos)
    return {data_lookup::plain(told.substr(0, comma)), data_lookup::plain(told.substr(comma + 1))};
  if (const std::size_t of = in_capitals(told).rfind(" OF "); of != std::string::npos)
    return {data_lookup::plain(told.substr(of + 4)), data_lookup::plain(told.substr(0, of))};
  return {"", data_lookup::plain(told)};
}

// "CARD PAYMENT" may be CARD_PAYMENT.
static int file_number(int database, std::string name) {
  const flag_scope quiet(current_pws(), flag::quiet);
  if (const int number = dadfil(database, name.c_str())) return number;
  std::ranges::replace(name, ' ', '_');
  return dadfil(database, name.c_str());
}

// The caller owns what is opened and must be ready for null, as begins_with_its_data is.
record_ptr open_index(int database, const named_index& named) {
  const std::string wanted = "INDEX " + named.index + " OF " + named.file;
  return record_ptr(
      ixopen(database, file_number(database, named.file), script_item_number(database, wanted.c_str())));
}

// That of customers' orders has the paid invoices behind all others, and that of documents their records:
// what is asked from "PO-1" on would be compared with something else.
static bool begins_with_its_data(int database, const named_index& named, const data_entry& its_data) {
  const record_ptr opened = open_index(database, named);
  const bool is_text = its_data.type == data_type::text && its_data.mask.find('#') == std::string::npos;
  // True means no objection, also when the index can't be opened or its data isn't plain text; a
  // '#' in the mask rules that out. The null test must stay in front, because the last one reads
  // the opened index. Only its first segment is looked at.
  return !opened || !is_text ||
         (index_of(opened.get()).segments[0].type & segment_type::kind) == segment_type::text;
}

// Gives the first fault found; later checks build on earlier ones. Without a select file from the
// user it reads auto_select, so resolve_definition must have run before.
std::string index_fault(const report_definition& d, const data_lookup& lookup, int database) {
  const std::string told = trimmed(d.text(select_index));
  if (told.empty()) return "";
  const std::string selected =
      data_lookup::plain(d.text(select_file).empty() ? d.text(auto_select) : d.text(select_file));
  named_index named = index_of_text(told);
  if (named.file.empty()) named.file = selected;
  if (!script_item_number(database, ("INDEX " + named.index + " OF " + named.file).c_str()))
    return "Index " + named.index + " of file " + named.file + " Doesn't exist.";
  if (lookup.path_between(named.file, selected).empty())
    return "No path between " + named.file + " and " + selected + ".";
  if (named.file != selected && d.is_empty(sort_data))
    return "Index file is different from select\xFE"
           "file, so you must also set a sort\xFEvalue in {Sort Data On}.";
  const data_entry* const ordered_by = lookup.find(named.file, named.index);
  // Without an entry for the index there is no mask to measure From and To by, so they pass
  // unchecked.
  if (!ordered_by) return "";
  for (const int end : {from_data, to_data})
    if (std::string fault = value_fault(d.text(end), ordered_by->mask); !fault.empty()) return fault;
  const bool has_range = !d.text(from_data).empty() || !d.text(to_data).empty();
  if (has_range && !begins_with_its_data(database, named, *ordered_by))
    return "From and To don't work in the order of\xFE{" + told + "}.\xFEUse {Only records whose} instead.";
  return "";
}

// The head of the program, and the main loop over companies and records.
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "generator.h"
#include "keytrees/keytrees.h"
#include "references.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

using namespace report_field;

static std::string number(std::int64_t n) { return std::to_string(n); }

// Head -----------------------------------------------------------------------------------------------------

// What a subtotal prints of the group that has ended is kept while its records are read: OLD(x) needs
// OLD(x,0).
void generator::read_old_values() {
  for (const subtotal_page& page : d.pages)
    for (const int field : {break_translation, target_translation, item_translation})
      for (int n = 1; n <= page.lines(field); ++n) {
        const std::string& text = page.text(field, n);
        const std::string upper = in_capitals(text);
        for (std::size_t at = 0; (at = find_outside(upper, "OLD(", at)) != std::string::npos; ++at) {
          const bool alone =
              !at || !(std::isalnum(static_cast<unsigned char>(upper[at - 1])) || upper[at - 1] == '_');
          const int length = script_match_pair(text.c_str() + at + 3);
          if (alone && length) old_values.push_back(text.substr(at, 3 + length - 1) + ",0)");
        }
        if (field != item_translation || !subtotal_item(d, page, n).hot) continue;
        if (find_outside(upper, "OLD(") == std::string::npos) continue;
        const std::string& link = page.text(item_hot_data, n);
        const std::string k = number(++old_links);
        old_values.push_back("ofd_str(" + k + ") = find_dma(" + link.substr(0, link.rfind(',')) +
                             ")): old(ofd_str(" + k + ",0)");
      }
  if (old_links && several_companies) old_values.push_back("old(_DATABASE_ID,0)");
}

void generator::declare() {
  emit({"", "void screen(),repaint(),tmpidx(),ini_report(),unhelp(),msg_window(),pause()",
        "void put_prompt(),put_scr_title(),put_scr_pmt(),put_status(),rcwrt(),rcwrtd()"});
  emit(std::string(changes_asked ? "void fdput(),lock_title(),hold_changed()" : "void fdput(),lock_title()") +
       (several_companies ? ",close_database(),close_all_databases()" : ""));
  std::string further;
  if (!d.text(printer_setup).empty() || !d.text(printer_exit).empty()) further += "ptr_set_string(),";
  if (exports) further += "using(),";
  if (!exports && has_hot_spots) further += "get_hotspot(),get_hotspot_ex(),";
  if (!further.empty()) emit("void " + further.substr(0, further.size() - 1));
  emit({"word mod_ok(),priv_ok(),get_file_id(),srhs(),rpt_dest(),to_spreadsheet()",
        "word sel_handle,idx_handle,tmp_handle",
        "word reject_data,prompts_loaded,group_headings,data_selected,gb_row,device"});
  if (multiple || several_companies || index_file != file)
    emit("word open_database(),dadfil(),selfile_id,db_id,MULTI,MULT1");
  constexpr int usual_values = 10;
  emit({"unsigned datefunc()", "lword selMMD,find_mmd()", "doubleint selDMA,find_gl(),find_inv(),find_name()",
        "doubleint find_ap(),find_ar(),find_emp(),find_dma()",
        "string which1(),which2(),whichn(),whichbit(),nonblank(),stodt(),date_scr[10]",
        "string print_detail[1],field_del[10],subfield_del[10],scr[200]",
        "string export_type[1],hd_str(" + number(std::max(head_values, usual_values)) + ")[60],ofd_str(" +
            number(std::max(old_links, usual_values)) + ")[20]"});
  for (const std::string& declaration : d.items[declarations])
    if (!declaration.empty()) emit(declaration);
  if (wraps) emit("string linebreakxc(),lb_test[10]");
  if (!exports) declare_columns();
}

// Each column's value goes through a variable of its type. The definition tells the type by its number, that
// of a text with its size behind it.
void generator::declare_columns() {
  struct family {
    const char *name, *declaration;
    int count = 0;
  };
  family words{"word_var(", "word word_var("}, longs{"lword_var(", "lword lword_var("},
      floats{"float_var(", "float float_var("}, doubles_{"dbl_var(", "double dbl_var("},
      amounts{"dint_var(", "doubleint dint_var("}, texts{"str_var(", "string str_var("};
  int largest_text = 0;
  for (int n = 1; n <= d.lines(translation); ++n) {
    const std::string& type = d.text(report_field::variable, n);
    variables.resize(n);
    if (d.text(translation, n).empty() || rule_in(d.text(data, n)).length) continue;
    const bool is_link = type == "11", is_number = !is_link && type.size() == 1 && type != "0";
    family& f = is_link       ? longs
                : !is_number  ? texts
                : type == "5" ? longs
                : type == "6" ? amounts
                : type == "7" ? floats
                : type == "8" ? doubles_
                : type == "9" ? texts
                              : words;
    if (type.starts_with('9')) largest_text = std::max(largest_text, std::atoi(type.c_str() + 1));
    variables[n - 1] = f.name + number(++f.count) + ")";
  }
  for (const family* f : {&words, &longs, &floats, &doubles_, &amounts})
    if (f->count) emit(f->declaration + number(f->count) + ")");
  const std::string links = "hot_var(" + number(hot_count) + ")[40]";
  if (texts.count)
    emit(texts.declaration + number(texts.count) + ")[" + number(largest_text) + "]" +
         (has_hot_spots ? "," + links : ""));
  else if (has_hot_spots)
    emit("string " + links);
}

// Types and names are taken as what they are, never as program text.
static std::string declared_names(const std::string& list) {
  std::string all;
  for (const std::string& told : parted(list, ',')) {
    const std::string name = trimmed(told);
    const std::size_t end = std::min(name.find_first_of("(["), name.size());
    const bool sizes_only = name.find_first_not_of("()[]0123456789", end) == std::string::npos;
    if (is_program_name(name.substr(0, end)) && sizes_only) all += (all.empty() ? "" : ",") + name;
  }
  return all;
}

static std::string known_type(const std::string& told) {
  const std::string wanted = in_capitals(trimmed(told));
  for (const char* type :
       {"byte", "word", "unsigned", "lword", "doubleint", "float", "double", "string", "buffer"})
    if (in_capitals(type) == wanted) return type;
  return "";
}

// A line without a type has that of the line above.
std::vector<std::pair<std::string, std::string>> generator::own_variables() const {
  std::vector<std::pair<std::string, std::string>> all;
  std::string type;
  for (int n = 1; n <= d.lines(variable_name); ++n) {
    if (!d.text(variable_type, n).empty()) type = known_type(d.text(variable_type, n));
    const std::string names = declared_names(d.text(variable_name, n));
    if (!type.empty() && !names.empty()) all.emplace_back(type, names);
  }
  return all;
}

// Who may open the module may run the report. Its number counts the areas of rights from 1.
void generator::test_rights() {
  const std::string told = trimmed(d.text(report_field::module));
  if (told.empty() || told[0] < '1' || told[0] > '9') return;
  std::string bit = told == "6" ? "28" : told;
  if (told != "6") --bit[0];
  if (bit.find_first_not_of("0123456789") != std::string::npos) return;
  const std::string area = "1L<<" + bit;
  emit({"", "if mod_ok(" + area + ") = 0 or priv_ok(" + area + ",0,32) = 0 unhelp(): end"});
}

// Invoice 999 comes before 1000, though numbers are texts. Accounts go as texts: 40105 lies within 4010.
bool is_number_of_record(const std::string& translation) {
  const bool is_single =
      translation.starts_with('$') && script_match_pair(translation.c_str()) == std::ssize(translation);
  const std::size_t last_step = translation.rfind("->");
  const std::string named =
      in_capitals(translation.substr(last_step == std::string::npos ? 1 : last_step + 2));
  return is_single &&
         (named == "CODE OF NAME$" || (named.starts_with("NUMBER OF ") && named != "NUMBER OF GL$"));
}

static std::string sorted_by_value(const std::string& segment) {
  return is_number_of_record(segment) ? "value_order(" + segment + ")" : segment;
}

// Without a name it is the first one.
static std::string open_text(const std::string& file, const std::string& index) {
  const std::string opened = "open_select(" + file + (index.empty() ? "" : " by " + index) + ")",
                    ordered_by = !index.empty()   ? index
                                 : file == "NAME" ? "CODE"
                                                  : "NUMBER";
  return is_number_of_record("$" + ordered_by + " OF " + file + "$") ? "by_value(" + opened + ")" : opened;
}

void generator::open_selection() {
  if (file.empty()) return;
  if (index_file != file) {
    emit("sel_handle = open_select(" + file + ")");
    emit("idx_handle = " + open_text(index_file, index));
    emit("selfile_id = dadfil(_DBAPL," + quoted(file) + ")");
  } else {
    emit("sel_handle = " + open_text(file, index));
  }
  if (sorts) emit("tmp_handle = open_select(" + file + " by temp)");
}

std::vector<std::string> generator::total_names() const {
  std::vector<std::string> names;
  const auto add = [&](const report_fields& in, int field) {
    for (const std::string& told : in.items[field])
      if (const std::string name = trimmed(told); is_program_name(name)) names.push_back(name);
  };
  add(d, total);
  for (const subtotal_page& page : d.pages) add(page, item_total);
  return names;
}

std::string generator::linked_amount(int column) const {
  const std::string record =
      ::linked_amount({lookup, database, file}, d, d.text(data, column), d.text(translation, column));
  return multiple ? rewrite_multi_refs(record) : record;
}

// What comes again with other lines of the report counts only once: in a group's sum for the group, in the
// report's for the report. Gives the record that it is counted for, as program text; empty: it counts always.
std::string generator::counts_once_for(int column) const {
  if (const std::string linked = linked_amount(column); !linked.empty()) return "find_dma(" + linked + ")";
  const std::string& text = d.text(translation, column);
  const bool has_own = !holds_lines(text) || with_own_amounts(text, "0") != text;
  return each_line() && has_own ? "selDMA" : "";
}

// By what a sum tells apart which records it has counted, of columns that count each only once.
std::vector<std::string> generator::counted_by(const std::string& sum) const {
  std::vector<std::string> names;
  for (int n = 1; n <= d.lines(total); ++n)
    if (std::ranges::count(sums_of(trimmed(d.text(total, n))), sum) && !counts_once_for(n).empty())
      names.push_back(quoted(sum + "." + number(n)));
  return names;
}

void generator::reset_total(const std::string& variable) {
  emit(variable + " = 0");
  for (const std::string& name : counted_by(variable)) emit("first_time(" + name + ")");
  if (std::ranges::count(sums_below_groups(), variable)) keep_sum(variable);
}

// From here on the program runs, each time that the user prints.
void generator::begin_run() {
  write_freeform_section(3);
  emit({"end", "", "run_report:", "ini_report()", "if rpt_dest() & 62 = 0 device = 1 else device = 2"});
  if (exports && export_type != 'F') emit("strsiz(256)");
  for (const auto& [type, names] : own_variables())
    for (const std::string& name : parted(names, ','))
      if (name.find("()") == std::string::npos) emit(name.substr(0, name.find('[')) + " = \"\"");
  if (multiple) emit({"MULTI = 1", "MULT1 = 1"});
  for (const std::string& name : total_names()) reset_total(name);
  for (const page_total& own : page_totals) reset_total(own.variable);
  emit({"first_time(\"\")", "data_selected = 0"});
  write_freeform_section(4);
  emit({"changed(0)", "put_status(\"Processing...\")"});
  if (!d.text(printer_setup).empty()) emit("ptr_set_string(" + quoted(d.text(printer_setup)) + ")");
}

// The main loop --------------------------------------------------------------------------------------------

// Program text that is 0, or empty, behind the last line of what a text names first.
static std::string end_of_data(const data_words& words, const std::string& text,
                               const std::string& translated) {
  std::string test = get_eof_test(words, text);
  if (test.empty()) test = get_eof_test(words, translated);  // of SALES - COSTS, which names columns
  if (test.empty()) {
    for (std::size_t from = 0; !holds_lines(test) && (from = translated.find('$', from)) != translated.npos;
         from += test.size())
      test = translated.substr(from, std::max(script_match_pair(&translated[from]), 1));
  }
  test = rewrite_multi_refs(test);
  return holds_lines(test) ? test : "";
}

// COST OF NV + AMOUNT OF NV goes on while there is one of them: services have no cost.
static std::vector<std::string> ends_of_data(const data_words& words, const std::string& text,
                                             const std::string& translated) {
  std::vector<std::string> tests;
  for (const std::string& named : references_in(mark_references(words, text))) {
    data_words quiet = words;
    const std::string its_translation = translate(quiet, named).text;
    if (!holds_lines(its_translation)) continue;
    if (std::string test = end_of_data(words, named, its_translation); !test.empty())
      tests.push_back(std::move(test));
  }
  if (tests.empty()) tests.push_back(end_of_data(words, text, translated));
  return tests;
}

// "if" all of these lists have come to their end; "" when none of the texts has lines. The caller adds what
// happens then.
std::string generator::end_of_lines(
    const std::vector<std::pair<std::string, std::string>>& data_and_translation) const {
  const data_words words{lookup, database, file, !d.text(select_file).empty()};
  std::string condition;
  for (const auto& [text, translated] : data_and_translation) {
    if (!holds_lines(translated)) continue;
    for (const std::string& test : ends_of_data(words, text, translated)) {
      if (test.empty()) continue;
      const int type = type_of(database, test);
      const std::string ended = type == a_text   ? "chr(" + test + ") = chr(0)"
                                : type == a_link ? "eor(" + test + ") # 0"
                                                 : test + " = 0";
      if (condition.find(ended) != std::string::npos) continue;
      condition += condition.empty() ? "if " + ended : " and &\n" + ended;
    }
  }
  return condition;
}

// A condition of several lines.
static void emit_lines(generator& g, const std::string& text) {
  for (const std::string& line : parted(text, '\n')) g.emit(line);
}

// The converter of a key's first segment, and of what it is compared with.
static const char* converter(int segment) {
  switch (segment) {
    case segment_type::word: return "word(";
    case segment_type::long_word: return "lword(";
    case segment_type::fixed64:
    case segment_type::address: return "doubleint(";
    case segment_type::float32: return "float(";
    case segment_type::float64: return "double(";
    case segment_type::text: return "str(";
    case segment_type::date: return "unsigned(";
    default: return "";
  }
}

// Opens one company after the other. `restart` is empty where the loop does it itself.
void generator::open_companies(const std::string& restart) {
  if (!several_companies) return;
  emit(restart.empty() ? "for db_id = 1 to 1000" : "for db_id = 1 to 1001");
  int selected = 0;
  for (int n = 1; n <= d.lines(company) && !d.text(company, n).empty() && n <= 1000; ++n)
    if (in_capitals(d.text(dot, n)).find("GREEN") != std::string::npos)
      emit("if db_id == " + number(++selected) + " scr = " + quoted(d.text(company, n)) + " else &");
  emit({"  break", "close_select(sel_handle)"});
  if (index_file != file) emit("close_select(idx_handle)");
  emit("if #open_database(scr,\"0\") continue");  // which is told; the others still count
  emit("sel_handle = " + (index_file != file ? "open_select(" + file + ")" : open_text(file, index)));
  if (index_file != file) emit("idx_handle = " + open_text(index_file, index));
  if (!restart.empty()) emit("restart(" + restart + ")");
}

// By the index GL OF TJ.
bool generator::goes_by_account() const { return index_file == "TJ" && index == "GL"; }

std::string from_second_line(const std::string& ended) {
  return ended.empty() ? "" : "if MULT1 > 1 and &\n" + ended.substr(3);
}

// Sorted by data of its lines, a record comes once for each: for the same ones as unsorted. By an index with
// an entry for each line, a range takes the lines within it.
void generator::plan_lines() {
  if (!sorts) return;
  std::vector<std::pair<std::string, std::string>> all;
  for (int n = 1; n <= d.lines(sort_translation); ++n)
    all.emplace_back(d.text(sort_data, n), d.text(sort_translation, n));
  const bool by_lines =
      std::ranges::any_of(all, [](const auto& sorted) { return holds_lines(sorted.second); });
  for (int n = 1; n <= d.lines(translation); ++n) all.emplace_back(d.text(data, n), d.text(translation, n));
  const bool has_range = !d.text(from_data).empty() || !d.text(to_data).empty();
  const bool can_range = has_subfield && has_range && index_file == file;
  if (!by_lines && !can_range) return;
  lines_ended = from_second_line(end_of_lines(all));
  lines_by_range = can_range && each_line();
}

static bool is_told_of_lines(const report_definition& d, int filter) {
  return holds_lines(d.text(filter_translation, filter)) ||
         holds_lines(d.text(filter_target_translation, filter));
}

std::vector<std::pair<std::string, std::string>> generator::data_of_filter(int n) const {
  return {{d.text(filter_data, n), d.text(filter_translation, n)},
          {d.text(filter_target, n), d.text(filter_target_translation, n)}};
}

// "Item not = HOSE" asks for records of which no line has a hose, while all that asks for something needs one
// line only. What the lines don't have is therefore found out first, and then holds for the record. Where
// each line stands for itself, it's tested like all others.
void generator::test_unlike_lines() {
  if (unlike_filters.empty()) return;
  emit("word no_line(" + number(unlike_filters.size()) + ")");
  for (std::size_t n = 0; n < unlike_filters.size(); ++n) {
    const std::string none = "no_line(" + number(n + 1) + ")";
    emit({none + " = 1", "for MULT1 = 1 to 32000"});
    emit_lines(*this, from_second_line(end_of_lines(data_of_filter(unlike_filters[n]))) + " break");
    emit({"if " + opposite_test(unlike_filters[n]) + " " + none + " = 0: break", "next"});
  }
  emit("MULT1 = 1");
}

void generator::plan_filters() {
  std::vector<std::pair<std::string, std::string>> asked;
  for (int n = 1; n <= d.lines_between(filter_data, filter_link); ++n) {
    const bool unlike = !each_line() && is_told_of_lines(d, n) && !opposite_test(n).empty() &&
                        !end_of_lines(data_of_filter(n)).empty();
    if (unlike)
      unlike_filters.push_back(n);
    else
      for (const auto& data_and_translation : data_of_filter(n)) asked.push_back(data_and_translation);
  }
  filtered_lines_ended = from_second_line(end_of_lines(asked));
}

void generator::make_sort_index() {
  std::string types;
  for (int n = 1; n <= d.lines(sort_translation); ++n)
    if (!d.text(sort_translation, n).empty())
      types += d.text(sort_type, n) + "," + d.text(sort_size, n) + ", ";
  emit("tmpidx(0L, " + types + (sorts_lines() ? "_SUBNUM,2, " : "") +
       (several_companies ? "_DBNUM,2, " : "") + "0L)");
}

// Goes to the first record of the asked range. Returns the statement that ends the walk behind the last one.
std::string generator::open_range(const std::string& handle) {
  const std::string from = d.text(from_data).empty() ? "" : d.text(from_translation);
  const std::string to = d.text(to_data).empty() ? "" : d.text(to_translation);
  std::string convert = converter(first_segment), convert_told = convert;
  if (first_segment == segment_type::date && !to.empty() && type_of(database, to) == a_text)
    convert_told = "jdate(";
  const std::string close = convert.empty() ? "" : ")";
  const std::string restart = from.empty() ? handle : handle + " >= " + convert_told + from + close;
  const std::string asked = asked_field(to).empty() ? "" : "left_open(" + asked_field(to) + ") = 0 and ";
  const std::string behind_end = to.empty() ? ""
                                            : "if " + asked + convert + "_KEY[1;14]" + close + " > " +
                                                  convert_told + to + close + " break";
  if (several_companies)
    open_companies(restart);
  else
    emit("restart(" + restart + ")");
  if (index_file == file) emit("keep_to_form(" + handle + ")");

  if (lines_by_range) {  // an open one has all lines, those without a key too
    emit({"word lines_in_range,first_line,last_line", "lines_in_range = 1"});
    const auto is_open = [](const std::string& end, const char* word) {
      return "(" + end + " = \"" + word + "\" or " + end + " = \"\")";
    };
    const std::string starts = from.empty() ? "" : is_open(from, "(FIRST)"),
                      ends = to.empty() ? "" : is_open(to, "(LAST)");
    emit("if " + starts + (starts.empty() || ends.empty() ? "" : " and ") + ends + " lines_in_range = 0");
  }
  return behind_end;
}

// Passes over what isn't of the select file, and over a record that has come before.
void generator::skip_repeated() {
  if (index_file != file) {
    emit("if " + path + " = 0 continue");
    emit({"selDMA = dma(sel_handle," + path + ")", "if get_file_id(selDMA) # selfile_id continue",
          "if is_of_form(selDMA) = 0 continue"});
  }
  if (lines_by_range) {
    emit("if lines_in_range = 0 and first_time(\"\",selDMA) = 0 continue");
    emit("first_line = 1: last_line = 32000");
    emit("if lines_in_range = 1 first_line = _SUBFIELD: last_line = _SUBFIELD");
  } else if (repeats || index_file != file) {
    emit("if first_time(\"\",selDMA) = 0 continue");
    emit("_SUBFIELD = 1");
  }
}

// Where a record comes once for each of its lines, a loop over these stays open.
void generator::filter_sorted() {
  const auto test_record = [&] {
    if (!has_filters) return;
    emit("call test_filter");
    write_freeform_section(9);
    emit("if reject_data == 1 continue");
  };
  const std::string ended = each_line() ? lines_ended : filtered_lines_ended;
  prints_lines = multiple && !each_line();
  test_unlike_lines();
  if (ended.empty()) {
    test_record();
  } else {
    write_freeform_section(6);
    bool asks_of_lines = false;
    for (int n = 1; n <= d.lines(filter_data); ++n) asks_of_lines |= is_told_of_lines(d, n);
    const bool tested = each_line() && has_filters && !asks_of_lines;
    if (tested) {
      emit("call test_filter");
      write_freeform_section(7);
      emit("if reject_data == 1 continue");
    }
    emit(lines_by_range ? "for MULT1 = first_line to last_line" : "for MULT1 = 1 to 32000");
    write_freeform_section(8);
    emit_lines(*this, ended + " break");
    if (!each_line()) {
      pass = filter_pass::by_filters;
      emit("call test_filter");
      write_freeform_section(9);
      emit("if reject_data <= 1 break");
      emit("next");
      emit("if reject_data >= 1 continue");
    } else if (has_filters && !tested) {
      pass = filter_pass::by_segments;
      emit("call test_filter");
      write_freeform_section(9);
      emit("if reject_data == 1 continue");
    }
  }
}

void generator::enter_sorted() {
  if (has_subfield && goes_by_account()) emit("_SUBFIELD = (_SUBFIELD + 1) / 2");
  std::string entry = "tmpidx(";
  for (int n = 1; n <= d.lines(sort_translation); ++n)
    if (const std::string& segment = d.text(sort_translation, n); !segment.empty())
      entry += "&" + sorted_by_value(rewrite_multi_refs(segment)) + "," + d.text(sort_size, n) + ", ";
  if (sorts_lines()) entry += each_line() ? "&MULT1,2, " : "&_SUBFIELD,2, ";
  if (several_companies) entry += "&_DATABASE_ID,2, ";
  emit(entry + "&" + (path.empty() ? "selDMA" : path) + ",8, 0L)");
}

// Collects the records in a temporary index, and goes through that.
void generator::select_sorted() {
  const std::string handle = index_file != file ? "idx_handle" : "sel_handle";
  make_sort_index();
  const std::string behind_end = open_range(handle);
  write_freeform_section(5);
  emit({"while 1 # 0", "selDMA = select(" + handle + ")", "if selDMA = 0 break"});
  if (!behind_end.empty()) emit(behind_end);
  skip_repeated();
  filter_sorted();
  enter_sorted();
  write_freeform_section(10);
  if (each_line()) {
    emit("next");
    write_freeform_section(11);
  }
  emit("endwhile");
  if (several_companies) emit("next");
  emit("");
  write_freeform_section(12);

  emit("restart(tmp_handle)");
  if (d.begins(sort_order, 'D')) emit("reverse(tmp_handle)");
  if (multiple) emit("MULT1 = 1");
  if (!heading_pages.empty()) emit("group_headings = 0");
  emit("data_selected = 0");
  if (each_line())
    emit({"while 1 # 0", "selDMA = select(tmp_handle)", "if selDMA = 0 break"});
  else
    emit("while select(tmp_handle) # 0");
  emit("data_selected = 1");
  if (sorts_lines() && multiple) emit("MULTI = max(_SUBFIELD,1)");
  if (multiple && (!exports || each_line())) emit(sorts_lines() ? "MULT1 = max(_SUBFIELD,1)" : "MULT1 = 1");
  if (!heading_pages.empty()) emit("if group_headings = 0 call print_gheadings: group_headings = 1");
  if (changes_asked) emit("hold_changed(-1)");
}

// Goes through the select file as its index has it.
void generator::select_directly() {
  prints_lines = multiple;
  open_companies("");
  emit("restart(sel_handle)");
  if (d.begins(sort_order, 'D')) emit("reverse(sel_handle)");
  emit("keep_to_form(sel_handle)");
  if (!heading_pages.empty()) emit("group_headings = 0");
  if (repeats)
    emit({"while 1 # 0", "selDMA = select(sel_handle)", "if selDMA = 0 break",
          "if first_time(\"\",selDMA) = 0 continue", "_SUBFIELD = 1"});
  else
    emit("while select(sel_handle) # 0");
  write_freeform_section(11);
  if (changes_asked) emit({"hold_changed(-1)", "reject_data = -1"});
  if (multiple && goes_by_account()) emit("_SUBFIELD = (_SUBFIELD + 1) / 2");
  if (multiple && !exports) emit("MULT1 = 1");

  test_unlike_lines();
  if (!filtered_lines_ended.empty()) {
    pass = filter_pass::lines;
    emit({"reject_data = -1", "for MULT1 = 1 to 32100"});
    emit_lines(*this, filtered_lines_ended + " break");
    emit("call test_filter");
    write_freeform_section(9);
    emit({"if reject_data = 1 goto rr10", "if reject_data = 0 break", "next"});
    emit({"if reject_data < 0 continue", "MULT1 = 1"});
  } else if (has_filters) {
    emit("call test_filter");
    write_freeform_section(9);
    emit("if reject_data = 1 goto rr10");
  }
  if (!heading_pages.empty()) emit("if group_headings = 0 call print_gheadings: group_headings = 1");
}

void generator::end_loop() {
  if (!exports && pages()) {
    write_freeform_section(13);
    emit("call test_subtots");
  }
  if (!exports && !heading_pages.empty()) {
    write_freeform_section(14);
    emit("call test_gheadings");
  }
  write_freeform_section(15);
  emit("call print_data");
  write_freeform_section(16);
  std::string ended;
  if (prints_lines && !exports) {
    std::vector<std::pair<std::string, std::string>> columns;
    for (int n = 1; n <= d.lines(translation); ++n)
      columns.emplace_back(d.text(data, n), d.text(translation, n));
    ended = end_of_lines(columns);
  }
  prints_lines = !ended.empty();
  if (prints_lines) {
    emit("for MULT1 = 2 to 32000");
    emit_lines(*this, ended + " break");
    write_freeform_section(17);
    emit({"call print_multi_data", "next"});
  }
  if (has_filters) {
    emit("rr10:");
    write_freeform_section(18);
  }
  emit("endwhile");
  if (several_companies && !sorts) emit("next");
  emit("");
  if (!exports && pages()) {
    emit(multiple ? "MULT1 = 1" : "_SUBFIELD = 1");
    emit("changed(1)");
    write_freeform_section(19);
    emit("if data_selected = 1 call test_subtots");
  }
  // A report whose last page alone prints anything isn't empty.
  if (!exports && detail != "D" && finish_page) emit("if data_selected = 1 ??\"\";");
  // An export file ends with its last record, not with the page.
  if (exports) emit("if data_selected = 1 ??\"^^^^\"");
  emit({"_DONE = 1", "changed(0)"});
  write_freeform_section(20);
  emit({"if #data_selected put_status(\"Nothing to print\") else put_status(\"Done\")", "formfeed(1)"});
  if (!d.text(printer_exit).empty()) emit("ptr_set_string(" + quoted(d.text(printer_exit)) + ")");
  if (several_companies) emit("close_all_databases()");
  emit({"repaint($prompt 01 of rg_report$)", "return"});
}

void generator::make_code1() {
  if (!exports) read_old_values();
  for (int n = 1; n <= d.lines(head_translation); ++n)
    head_values += 1 + static_cast<int>(std::ranges::count(d.text(head_translation, n), ','));
  sorts = !d.is_empty(sort_translation) || !d.text(from_data).empty() || !d.text(to_data).empty();
  sorts &= !file.empty();
  plan_lines();
  plan_filters();
  if (exports) {
    emit({"pagelength(66)", "bodylength(66)", export_type == 'F' ? "pagewidth(1000)" : "pagewidth(4000)"});
  } else {
    constexpr int usual_width = 200, usual_bytes = 500;
    emit("pagelength(" + number(length()) + ")");
    emit("bodylength(" + number(body_length()) + ")");
    const int bytes = page.width <= usual_width ? usual_bytes : 2 * page.width + 100;
    // Markup and links take room in a line, too.
    const int needed = static_cast<int>(page.body.text.size()) + 40 * hot_count + page.width;
    emit("pagewidth(" + number(std::max(bytes, needed)) + ")");
    emit("header(header)");
    if (footer_page) emit("footer(footer)");
    if (finish_page) emit("finish(finish)");
  }
  emit("screen(screen)");
  declare();
  for (const auto& [type, names] : own_variables()) emit(type + " " + names);
  for (const page_total& own : page_totals) emit("double " + own.variable);
  for (const std::string& sum : sums_below_groups()) emit("double " + kept_sum(sum));
  write_freeform_section(1);
  test_rights();
  emit(exports ? "_ENVIRONMENT = (1<<10)" : "_CENTER = " + number(page.width / 2));
  open_selection();
  write_freeform_section(2);
  emit({"prompts_loaded = 0", "screen(1|64,1,0L,\"RG_REPORT\")"});
  if (sorts) emit("tmpidx(0L,0L)");
  if (several_companies) emit("close_all_databases()");
  begin_run();
  if (sorts)
    select_sorted();
  else
    select_directly();
  end_loop();
}

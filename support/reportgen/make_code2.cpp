// What prints one record: its line, the further lines of data that have several, or a line of an export.
#include <cstring>
#include "amounts.h"
#include "generator.h"
#include "references.h"
#include "textops/textops.h"

using namespace report_field;

static std::string number(std::int64_t n) { return std::to_string(n); }

namespace {
struct hot_link {
  std::string reference, screen;
};
}

// "$NUMBER OF NV$,NV": a click on the value opens the record on that screen.
static hot_link link_of(const std::string& hot_data) {
  const std::size_t comma = hot_data.rfind(',');
  if (comma != std::string::npos) return {hot_data.substr(0, comma), trimmed(hot_data.substr(comma + 1))};
  std::string screen = hot_data.substr(std::min(in_capitals(hot_data).rfind(" OF ") + 4, hot_data.size()));
  std::erase(screen, '$');
  return {hot_data, screen};
}

// The number of a column's link variable, by the columns' own order.
static int hot_number(const generator& g, int item) {
  int k = 1;
  for (const masked_item& i : g.page.columns) k += i.hot && i.item < item;
  return k;
}

static const masked_item* shown_column(const generator& g, int item) {
  for (const masked_item& i : g.page.columns)
    if (i.item == item) return &i;
  return nullptr;
}

static std::string column_name(int n) { return "column " + number(n); }

// Values ---------------------------------------------------------------------------------------------------

// In another company the same address is another record.
void generator::emit_link(const std::string& variable, const std::string& address, const std::string& screen,
                          const std::string& its_company) {
  const std::string begins = variable + "," + address + "," + quoted(screen);
  emit(several_companies ? "get_hotspot_ex(" + begins + "," + its_company + ",0,0)"
                         : "get_hotspot(" + begins + ")");
}

// Going through a record's lines meets its own amounts again with each of them.
std::string generator::value_in_line(int n) const {
  const std::string& told = d.text(translation, n);
  const bool goes_by_lines = holds_lines(told) && !each_line();
  const std::string counted =
      goes_by_lines ? with_own_amounts(told, counted_on_first_line(column_name(n), "0")) : told;
  return multiple ? rewrite_multi_refs(counted) : counted;
}

// The next record's own amounts count again.
void generator::begin_own_amounts() {
  for (int n = 1; n <= d.lines(translation); ++n)
    if (value_in_line(n).find("first_time(") != std::string::npos)
      emit("first_time(" + quoted(column_name(n)) + ")");
}

void generator::write_values(bool only_lines) {
  for (int n = 1; n <= d.lines(translation); ++n) {
    const std::string& told = d.text(translation, n);
    if (variables[n - 1].empty() || (only_lines && !holds_lines(told))) continue;
    const std::string text = value_in_line(n);
    if (is_statement(text)) {
      emit(variables[n - 1] + " = \"\"");  // else the last record's stays where nothing is assigned
      emit(with_data_as(variables[n - 1], text));
    } else {
      emit(variables[n - 1] + " = " + text);
    }
    const masked_item* shown = shown_column(*this, n);
    if (!shown || !shown->hot) continue;
    const std::string& hot = d.text(hot_data, n);
    const std::string variable = "hot_var(" + number(hot_number(*this, n)) + ")";
    if (hot.empty()) {
      emit(variable + " = \"\"");
      continue;
    }
    const hot_link link = link_of(multiple ? rewrite_multi_refs(hot) : hot);
    emit_link(variable, "find_dma(" + link.reference + ")", link.screen, "_DATABASE_ID");
  }
  add_to_totals(only_lines, false);
  for (const std::string& statement : old_values) emit(multiple ? rewrite_multi_refs(statement) : statement);
}

// The record that doesn't fit on a page any more ends it, and belongs to the next: the foot's totals take it
// when it is printed.
void generator::add_to_totals(bool only_lines, bool of_footer) {
  const auto is_of_footer = [&](const std::string& sum) {
    return std::ranges::any_of(
        page_totals, [&](const page_total& own) { return own.page == footer_page && own.variable == sum; });
  };
  for (int n = 1; n <= d.lines(total); ++n) {
    const std::string name = trimmed(d.text(total, n));
    const bool counts = n <= static_cast<int>(variables.size()) && !variables[n - 1].empty() &&
                        (!only_lines || holds_lines(d.text(translation, n)));
    if (!counts || !is_program_name(name)) continue;
    for (const std::string& sum : sums_of(name))
      if (is_of_footer(sum) == of_footer) add_to_sum(sum, n, variables[n - 1]);
  }
}

void generator::add_to_sum(const std::string& sum, int n, const std::string& value) {
  const std::string record = counts_once_for(n), name = sum + "." + number(n);
  const std::string add = sum + " = " + sum + " + ", &told = d.text(translation, n);
  if (record.empty()) return emit(add + value);
  if (!holds_lines(told) || !linked_amount(n).empty())  // the first one that is chosen
    return emit("if " + value + " # 0 and first_time(" + quoted(name) + "," + record + ") = 1 " + add +
                value);
  const std::string counted = rewrite_multi_refs(with_own_amounts(told, counted_on_first_line(name, record)));
  if (!is_statement(counted)) return emit(add + counted);
  const std::string chosen = "chosen" + number(n);
  emit({"double " + chosen, chosen + " = 0", with_data_as(chosen, counted), add + chosen});
}

std::string generator::value_of(const masked_line::value_place& f) const {
  if (f.link) return "hot_var(" + number(hot_number(*this, f.item)) + ")";
  const bool has_variable = f.item <= static_cast<int>(variables.size()) && !variables[f.item - 1].empty();
  if (f.further || !has_variable) return "\"\"";
  return printed(f.item, variables[f.item - 1]);
}

std::string generator::printed(int n, const std::string& value) const {
  const data_words words{lookup, database, file};
  const std::string shown = column_as_printed(words, d, n, value), test = told_if(words, d.text(data, n));
  return test.empty() ? shown
                      : "value_if(" + (multiple ? rewrite_multi_refs(test) : test) + "," + shown + ")";
}

// Wrapped texts --------------------------------------------------------------------------------------------

// The same line with nothing but the texts that go on. A link's mark and brackets take no room, and a rule is
// drawn once.
static std::string continuation_mask(const masked_line& line) {
  std::string mask;
  std::size_t next = 0;
  for (std::size_t at = 0; at < line.text.size();) {
    if (next < line.fields.size() && at == line.fields[next].at) {
      const masked_line::value_place& f = line.fields[next++];
      const bool goes_on = f.width && !f.link && !f.further;
      if (!f.link) mask += goes_on ? line.text.substr(f.at, f.length) : std::string(f.length, ' ');
      at += f.length;
    } else if (line.text.compare(at, 2, "{{") == 0 && line.text.find("}}", at) != std::string::npos) {
      const std::size_t end = line.text.find("}}", at) + 2;
      if (const std::string block = line.text.substr(at, end - at); block.find(",hl") == block.npos)
        mask += block;
      at = end;
    } else {
      const char c = line.text[at];
      if (c == '\\') ++at;
      if (c != '{' && c != '}') mask += ' ';
      ++at;
    }
  }
  return mask.substr(0, mask.find_last_not_of(' ') + 1);
}

// Beside a wide figure a text has less room, and goes on below. Where its first word would be cut for that,
// the figure loses its commas instead.
void print_wrapped(generator& g, const wrapped_line& w) {
  std::vector<std::string> values = w.values, breaks, rest;
  std::string goes_on;
  const bool may_be_wide = !w.line.text_for_wide.empty();
  if (may_be_wide) g.emit({"word lb_wide", "lb_wide = 0"});
  for (std::size_t n = 0; n < w.line.fields.size(); ++n)
    if (const int most = w.line.fields[n].most_digits)
      g.emit("if len(" + values[n] + ") > " + number(most) + " lb_wide = 1");
  for (std::size_t n = 0; n < w.line.fields.size(); ++n) {
    const masked_line::value_place& f = w.line.fields[n];
    if (!f.width || f.link || f.further) continue;
    const std::string name = w.name + number(n + 1), width = number(f.width);
    g.emit("string " + name + "_str1[" + width + "0]," + name + "_str2[" + width + "]");
    g.emit(name + "_str1 = " + values[n]);
    if (f.room_beside)
      g.emit("if instr(" + name + "_str1 + \" \",\" \") > " + number(f.room_beside + 1) + " lb_wide = 0");
    const std::string taken = f.room_beside ? " - lb_wide * " + number(f.width - f.room_beside) : "";
    breaks.push_back("linebreakxc(" + w.device(f.item) + "," + name + "_str1," + width + taken + "," + name +
                     "_str2," + name + "_str1)");
    values[n] = name + "_str2";
    rest.push_back(values[n]);
    goes_on += (goes_on.empty() ? "" : " + ") + name + "_str1";
  }
  for (const std::string& statement : breaks) g.emit(statement);
  g.keep_together(2, goes_on + " # \"\" and ");  // no page ends within a name
  w.write_section(0);
  if (may_be_wide) {
    g.emit("if lb_wide = 1 &");
    print_either(g, w.place, w.line, values);
    g.emit("lb_wide = 0");
  } else {
    print_line(g, w.place, w.line, values);
  }
  w.write_section(1);
  g.emit("while 1 # 0");
  for (std::size_t n = 0; n < breaks.size(); ++n)
    g.emit((n ? "lb_test = lb_test + " : "lb_test = ") + breaks[n]);
  g.emit("if lb_test = \"\" break");
  w.write_section(2);
  print_masked(g, w.place, continuation_mask(w.line), rest);
  w.write_section(3);
  g.emit("endwhile");
}

// `first_section` is the one in front of the first print statement.
void generator::print_body(const masked_line& body, bool only_lines, int first_section) {
  const std::string place = page.left_margin > 1 ? "[" + number(page.left_margin - 1) + "]" : "";
  std::vector<std::string> values;
  for (const masked_line::value_place& f : body.fields) values.push_back(value_of(f));
  if (!wraps || !body.wraps()) {
    print_line(*this, place, body, values);
    return;
  }
  const auto device = [&](int item) -> std::string {
    const data_words words{lookup, database, file};
    return is_figure(words, d, item) ? "-device" : is_code(words, d, item) ? "3" : "device";
  };
  const auto write_section = [&](int n) {
    const bool is_last = n == 3;
    if (!is_last || !only_lines) write_freeform_section(first_section + n);
  };
  print_wrapped(*this, {.line = body,
                        .values = values,
                        .place = place,
                        .name = "lb",
                        .device = device,
                        .write_section = write_section});
}

// Exports --------------------------------------------------------------------------------------------------

// One character, or the number of one.
static std::string delimiter_text(const std::string& told, const char* usual) {
  if (told.empty()) return quoted(usual);
  const bool is_code = told.find_first_not_of("0123456789") == std::string::npos;
  const int code = is_code ? std::atoi(told.c_str()) & 0xFF : static_cast<unsigned char>(told[0]);
  if (code == '"' || code < ' ' || code == '{' || code == '}') return "chr(" + number(code) + ")";
  return quoted(std::string(1, static_cast<char>(code)));
}

namespace {
struct export_item {
  int item, column, width;  // the width up to the next item's column
};
}

static std::vector<export_item> export_items(const report_definition& d) {
  constexpr int least_width = 2, last_width = 250;
  std::vector<export_item> items;
  for (int n = 1; n <= d.lines_between(column, heading_justify); ++n)
    if (d.number(column, n) > 0 && (!d.text(translation, n).empty() || d.text(mask, n).ends_with(':')))
      items.push_back({n, d.number(column, n), last_width});
  for (std::size_t n = 0; n + 1 < items.size(); ++n)
    items[n].width = std::max(items[n + 1].column - items[n].column, least_width);
  return items;
}

// Each item with several lines collects them in a text of its own. exp3_str is taken.
static std::string collector(char export_type, std::size_t n) {
  if (export_type != 'F') return "exp2_str";
  return "exp" + number(n == 1 ? 2 : n + 2) + "_str";
}

// A file has no letters or colours.
static std::string without_markup(const std::string& mask) {
  std::string text = as_markup(mask);
  for (std::size_t at, end; (at = text.find("{{")) != text.npos && (end = text.find("}}", at)) != text.npos;)
    text.erase(at, end + 2 - at);
  return text;
}

// Between delimiters nothing has to be cut: a mask that is nothing but room for a text lets all of it
// through.
static std::string export_mask(const std::string& mask, char export_type) {
  const std::string told = without_markup(mask);
  if (told.empty()) return "~";
  const std::vector<mask_field> fields = fields_of(told);
  const bool is_room =
      fields.size() == 1 && fields[0].length == told.size() &&
      (told[0] == '/' || (told.find('#') == std::string::npos && told.find('/') == std::string::npos));
  if (export_type != 'F' && is_room) return "~";
  std::string shape = told;
  if (export_type == 'C' && told.find('#') != std::string::npos) std::erase(shape, ',');
  return shape;
}

// The loop over a column's lines; "next" ends it. The invoice's own amounts count without any, too.
void generator::begin_exported_lines(int n) {
  emit("for MULT1 = 1 to 32200");
  const std::string& told = d.text(translation, n);
  const std::string ended = end_of_lines({{d.text(data, n), told}});
  const bool has_own = with_own_amounts(told, "0") != told;
  for (const std::string& line : parted((has_own ? from_second_line(ended) : ended) + " break", '\n'))
    emit(line);
}

void generator::count_exported(int n) {
  std::string value = value_in_line(n);
  if (is_statement(value)) {
    emit({"exp3_str = \"\"", with_data_as("exp3_str", value)});
    value = "exp3_str";
  }
  add_to_sum(trimmed(d.text(total, n)), n, "(" + value + ")");
}

// SALES + TOTAL OF NV is what all lines above have come to, with its own: a record counts behind its line.
void generator::count_exported_record() {
  for (int n = 1; n <= d.lines(total); ++n) {
    const std::string& told = d.text(translation, n);
    if (told.empty() || !is_program_name(trimmed(d.text(total, n)))) continue;
    const bool goes_by_lines = holds_lines(told) && !each_line();
    if (goes_by_lines) begin_exported_lines(n);
    count_exported(n);
    if (goes_by_lines) emit("next");
  }
}

// The totals of lines that a column adds to its own lines. Among these it takes the ones above, too.
std::vector<int> generator::totals_within(int item) const {
  std::vector<int> all;
  for (int n = 1; n <= d.lines(total); ++n) {
    const std::string name = trimmed(d.text(total, n));
    if (is_program_name(name) && holds_lines(d.text(translation, n)) && counts_once_for(n).empty() &&
        names_variable(d.text(translation, item), name))
      all.push_back(n);
  }
  return all;
}

namespace {

constexpr int longest_list = 3999;  // as a line of the file

// The part of the program that writes a record into a file for others: with each item in its own columns, in
// quotes, or between delimiters.
struct exported_record {
  explicit exported_record(generator& of) : g(of) {}
  void declare() const;
  void begin_item();
  void begin_place(std::string label);
  void write(std::size_t n) const;
  void end() const;
  void write_lines(std::size_t n, const std::vector<std::string>& take) const;
  void put(std::size_t n, const std::string& text) const;

  generator& g;
  const std::vector<export_item> items = export_items(g.d);
  const bool fixed = g.export_type == 'F', quotes = g.export_type == 'Q';
  const std::string field_mark = delimiter_text(g.d.text(delimiter), ",");
  bool behind_label = true, begun = false;
};

void exported_record::declare() const {
  std::string texts = "string exp1_str[250],";
  for (std::size_t n = 0; n < items.size() && fixed; ++n)
    if (holds_lines(g.d.text(translation, items[n].item)) && !g.each_line())
      texts += collector('F', n + 1) + "[" + number(items[n].width + 1) + "],";
  g.emit(texts + (fixed ? "" : "exp2_str[" + number(longest_list + 1) + "],") + "exp3_str[250]");
  if (g.d.lines(total)) g.emit("double exp_above(" + number(g.d.lines(total)) + ")");
}

// Freeform code can go to its label.
void exported_record::begin_place(std::string label) {
  label.pop_back();
  if (is_program_name(label)) g.emit(label + ":");
  behind_label = true;
}

void exported_record::begin_item() {
  if (quotes && !begun) g.emit("??str(chr(34));");
  if (begun && !behind_label && !fixed)
    g.emit(quotes ? "??str(chr(34))+" + field_mark + "+chr(34);" : "??" + field_mark + ";");
  begun = true;
  behind_label = false;
}

// What is longer than its columns ends there: behind a short value its rest would belong to the next one.
void exported_record::put(std::size_t n, const std::string& text) const {
  const std::string place = fixed ? "[" + number(items[n].column - 1) + "]" : "",
                    cut = fixed && n + 1 < items.size() ? "[1;" + number(items[n].width) + "]" : "",
                    kind = quotes  ? "\"Q\""
                           : fixed ? "\"\""
                                   : field_mark;
  g.emit("??" + place + "export_text(" + text + cut + "," + kind + ");");
}

void exported_record::write(std::size_t n) const {
  const int item = items[n].item;
  const std::string& told = g.d.text(translation, item);
  const std::string& shape = g.d.text(mask, item);
  std::string value = g.value_in_line(item);
  std::vector<std::string> take;
  if (is_statement(value)) {
    take = {"exp3_str = \"\"", with_data_as("exp3_str", value)};  // for each line anew
    value = "exp3_str";
  }
  // Files for banks and offices have cents without a point: "##########".
  if (shape.find_first_of("^.,") != std::string::npos) value = g.printed(item, value);
  take.push_back("using(sizeof(exp1_str)-1," + quoted(export_mask(shape, g.export_type)) + ",exp1_str,str(" +
                 value + "),0L)");
  take.push_back("exp1_str = ltrim(rtrim(exp1_str))");
  if (holds_lines(told) && !g.each_line()) return write_lines(n, take);
  for (const std::string& step : take) g.emit(step);
  put(n, "exp1_str");
}

// One value of all lines.
void exported_record::write_lines(std::size_t n, const std::vector<std::string>& take) const {
  const int item = items[n].item;
  const std::string all = collector(g.export_type, n + 1),
                    room = number(fixed ? items[n].width : longest_list),
                    mark = delimiter_text(g.d.text(sub_delimiter), ";");
  const std::vector<int> running = g.totals_within(item);
  const auto above = [](int of) { return "exp_above(" + number(of) + ")"; };
  for (const int of : running) g.emit(above(of) + " = " + trimmed(g.d.text(total, of)));
  g.begin_exported_lines(item);
  for (const std::string& step : take) g.emit(step);
  for (const int of : running) g.count_exported(of);
  // Only whole values: the beginning of a figure would be another one.
  g.emit("if " + all + " # \"\" and len(" + all + ") + len(exp1_str) > " + room + " break");
  g.emit(all + " = " + all + " + exp1_str + " + mark);
  g.emit("next");
  for (const int of : running) g.emit(trimmed(g.d.text(total, of)) + " = " + above(of));
  g.emit(all + " = " + all + "[1,-2]");
  put(n, all);
  g.emit(all + " = \"\"");
}

void exported_record::end() const {
  if (quotes && begun) g.emit("??str(chr(34));");
}

}

void generator::export_record() {
  exported_record r(*this);
  r.declare();
  for (std::size_t n = 0; n < r.items.size(); ++n) {
    if (const int item = r.items[n].item; d.text(translation, item).empty()) {
      r.begin_place(d.text(mask, item));
    } else {
      r.begin_item();
      r.write(n);
    }
  }
  r.end();
  count_exported_record();
}

// The sections ---------------------------------------------------------------------------------------------

// What a record has several lines of goes on below it. On the next page the record is named again, but
// without the amounts that are added up: they would stand there twice. A spreadsheet has no pages.
void generator::print_further_line() {
  std::vector<masked_item> of_lines, named;
  for (const masked_item& i : page.columns) {
    const bool of_line = holds_lines(d.text(translation, i.item));
    if (of_line) of_lines.push_back(i);
    if (of_line || d.text(total, i.item).empty()) named.push_back(i);
  }
  const masked_line line = line_of(of_lines, page.left_margin), first = line_of(named, page.left_margin);
  if (line.text.empty()) return;
  emit("if _ROW < _BODYLENGTH or to_spreadsheet() goto further_line");
  std::vector<std::string> values;
  for (const masked_line::value_place& f : first.fields) values.push_back(value_of(f));
  print_line(*this, page.left_margin > 1 ? "[" + number(page.left_margin - 1) + "]" : "", first, values);
  emit({"goto further_line_printed", "", "further_line:"});
  print_body(line, true, 29);
  emit({"", "further_line_printed:"});
}

void generator::make_code2() {
  emit({"", "print_data:"});
  write_freeform_section(21);
  begin_own_amounts();
  if (!exports) write_values(false);
  write_freeform_section(22);
  if (exports) {
    export_record();
    write_freeform_section(27);
    emit({"linefeed(1)", "data_selected = 1", "return"});
    return;
  }
  if (detail == "D") print_body(page.body, false, 23);
  add_to_totals(false, true);
  if (detail == "D" && doubles) emit("linefeed(1)");
  write_freeform_section(27);
  emit({"data_selected = 1", "return"});
  if (!prints_lines) return;

  emit({"", "print_multi_data:"});
  write_freeform_section(28);
  write_values(true);
  if (detail == "D") {
    print_further_line();
    write_freeform_section(32);
  }
  add_to_totals(true, true);
  if (detail == "D" && doubles) emit("linefeed(1)");
  emit("return");
}
